import type { BlendMode } from '../elements/blend-modes.ts';
import type { MediaTime } from '../time/types.ts';

/** The way from a clip into the next clip of its track. */
export interface ElementTransition {
  readonly type: string;
  readonly duration: MediaTime;
}

/** The earlier clip of a transition goes out, the later one comes in. */
export type TransitionRole = 'outgoing' | 'incoming';

/** A line that uncovers the incoming clip; its centre counts in clip sizes from the clip's middle. */
export interface TransitionWipe {
  readonly centerX: number;
  readonly centerY: number;
  /** Degrees. */
  readonly rotation: number;
  readonly inverted: boolean;
}

/** A colour laid over the clip. */
export interface TransitionDip {
  readonly color: string;
  /** 0 to 1. */
  readonly amount: number;
}

/** Progress runs from 0 to 1; values beyond count as the nearer end. */
export type TransitionCurve = (progress: number) => number;
type SideCurve<Value> = (input: { progress: number; role: TransitionRole }) => Value;

export interface TransitionDefinition {
  readonly type: string;
  readonly name: string;
  readonly keywords: readonly string[];
  readonly outgoingOpacity: TransitionCurve;
  readonly incomingOpacity: TransitionCurve;
  readonly outgoingGain: TransitionCurve;
  readonly incomingGain: TransitionCurve;
  /** The incoming clip comes in over the outgoing one, which stays as it is. */
  readonly covers?: boolean;
  /** In frame widths and heights, y downwards. */
  readonly offset?: SideCurve<{ readonly x: number; readonly y: number }>;
  readonly scale?: SideCurve<number>;
  readonly wipe?: SideCurve<TransitionWipe | undefined>;
  /** 0 to 1. */
  readonly blur?: SideCurve<number>;
  readonly blendMode?: SideCurve<BlendMode | undefined>;
  readonly dip?: SideCurve<TransitionDip | undefined>;
}

/** Times count from the start of the widened clip. */
interface TransitionSegment {
  readonly start: MediaTime;
  readonly end: MediaTime;
}

/** Factors on opacity or gain over time. */
export interface TransitionRamp {
  /** Where the clip itself begins, and with it the times of its keys. */
  readonly clipStart: MediaTime;
  readonly segments: readonly (TransitionSegment & { readonly curve: TransitionCurve })[];
}

/** A clip's part in a transition. */
export interface TransitionPart extends TransitionSegment {
  readonly role: TransitionRole;
  readonly definition: TransitionDefinition;
}

export interface TransitionGeometryTrack {
  readonly segments: readonly TransitionPart[];
}

/**
 * What the transitions at both ends do to one clip:
 *
 *     |--extendStart--[== clip ==]--extendEnd--|
 */
export interface TransitionWindow {
  readonly extendStart: MediaTime;
  readonly extendEnd: MediaTime;
  readonly ramp?: TransitionRamp;
  readonly geometry?: TransitionGeometryTrack;
}

/** What the transitions do to a clip's picture at one moment. */
export interface TransitionGeometry {
  readonly offsetX: number;
  readonly offsetY: number;
  readonly scale: number;
  readonly wipe?: TransitionWipe;
  readonly blur: number;
  readonly blendMode?: BlendMode;
  readonly dip?: TransitionDip;
  /** Given where one clip comes in over the other. */
  readonly cover?: TransitionPart;
}
