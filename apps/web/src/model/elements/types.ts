import type { ElementAnimations } from '../animation/types.ts';
import type { EffectInstance } from '../effects/types.ts';
import type { MaskInstance } from '../masks/types.ts';
import type { ElementParams } from '../params/types.ts';
import type { MediaTime } from '../time/types.ts';
import type { ElementTransition } from '../transitions/types.ts';

/** Constant speed: source time = clip time × rate. */
export interface Retime {
  readonly rate: number;
  readonly maintainPitch: boolean;
}

/**
 * What every clip has. Trims are source time, before any speed change:
 *
 *     source    |--trimStart--[== duration × rate ==]--trimEnd--|
 *     timeline                ^ startTime
 */
interface ElementBase {
  readonly id: string;
  readonly name: string;
  readonly startTime: MediaTime;
  readonly duration: MediaTime;
  readonly trimStart: MediaTime;
  readonly trimEnd: MediaTime;
  readonly params: ElementParams;
  readonly animations?: ElementAnimations;
  /** Shared by the clips that are selected, split and moved together. */
  readonly groupId?: string;
}

export interface VideoElement extends ElementBase {
  readonly type: 'video';
  readonly mediaId: string;
  readonly sourceDuration?: MediaTime;
  /** Only false silences the film's own sound. */
  readonly isSourceAudioEnabled?: boolean;
  readonly hidden: boolean;
  readonly retime?: Retime;
  readonly reversed?: boolean;
  /** The clip stands still on this source frame. */
  readonly freezeSourceTime?: MediaTime;
  readonly effects?: readonly EffectInstance[];
  readonly masks?: readonly MaskInstance[];
  readonly transitionOut?: ElementTransition;
}

export interface ImageElement extends ElementBase {
  readonly type: 'image';
  readonly mediaId: string;
  readonly hidden: boolean;
  readonly effects?: readonly EffectInstance[];
  readonly masks?: readonly MaskInstance[];
  readonly transitionOut?: ElementTransition;
}

interface AudioElementBase extends ElementBase {
  readonly type: 'audio';
  readonly sourceDuration?: MediaTime;
  /** Decoded sound when the caller already has it; never stored. */
  readonly buffer?: AudioBuffer;
  readonly retime?: Retime;
  readonly reversed?: boolean;
}

export interface UploadAudioElement extends AudioElementBase {
  readonly sourceType: 'upload';
  readonly mediaId: string;
}

export interface LibraryAudioElement extends AudioElementBase {
  readonly sourceType: 'library';
  readonly sourceUrl: string;
}

export type AudioElement = UploadAudioElement | LibraryAudioElement;

export interface TextElement extends ElementBase {
  readonly type: 'text';
  readonly hidden?: boolean;
  readonly effects?: readonly EffectInstance[];
}

export interface StickerElement extends ElementBase {
  readonly type: 'sticker';
  /** Provider id, ":" and the provider's value. */
  readonly stickerId: string;
  readonly intrinsicWidth?: number;
  readonly intrinsicHeight?: number;
  readonly hidden?: boolean;
  readonly effects?: readonly EffectInstance[];
}

export interface GraphicElement extends ElementBase {
  readonly type: 'graphic';
  readonly definitionId: string;
  readonly hidden?: boolean;
  readonly effects?: readonly EffectInstance[];
  readonly masks?: readonly MaskInstance[];
}

/** Applies its effect to everything drawn below it. */
export interface EffectElement extends ElementBase {
  readonly type: 'effect';
  readonly effectType: string;
}

export type TrackElement =
  VideoElement | ImageElement | AudioElement | TextElement | StickerElement | GraphicElement | EffectElement;

export type ElementType = TrackElement['type'];
export type VisualElement = VideoElement | ImageElement | TextElement | StickerElement | GraphicElement;
export type MaskableElement = VideoElement | ImageElement | GraphicElement;
export type RetimableElement = VideoElement | AudioElement;

/** Omit that keeps the kinds of a union apart. */
export type DistributiveOmit<Union, Key extends PropertyKey> = Union extends unknown
  ? Omit<Union, Key>
  : never;
/** A built clip; the command that places it gives it its id. */
export type NewElement = DistributiveOmit<TrackElement, 'id'>;
/** Fields to lay over a clip, of whatever kind. */
export type ElementUpdates = Partial<DistributiveOmit<TrackElement, 'id' | 'type'>>;

export interface ElementRef {
  readonly trackId: string;
  readonly elementId: string;
}
