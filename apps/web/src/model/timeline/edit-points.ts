/**
 * The places of a video track that take a transition or a fade:
 *
 *     [ A ][ B ]    [ C ]
 *     ^    ^   ^    ^   ^
 *     head cut tail head tail
 */
import { isSameElement } from '../elements/queries.ts';
import type { ElementRef } from '../elements/types.ts';
import { findTrackInSceneTracks } from '../project/scene-tracks.ts';
import type { SceneTracks, TimelineTrack } from '../project/types.ts';
import { mediaTimeFromSeconds } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';
import { getTransitionClips } from '../transitions/targets.ts';
import {
  listTransitionBoundaries,
  MAX_TRANSITION_SECONDS,
  MIN_TRANSITION_SECONDS,
  type TransitionBoundary,
} from '../transitions/windows.ts';
import { type EdgeSide, edgeFadeSpan, type FreeEdge, listFreeEdges } from './edge-fades.ts';

/** A cut goes by the clip before it. */
export interface EditPointRef extends ElementRef {
  readonly kind: 'cut' | EdgeSide;
}

interface Place extends EditPointRef {
  readonly time: MediaTime;
  /** Of the transition or fade that is there; null without one. */
  readonly length: MediaTime | null;
  /** The longest that its clips can hold. */
  readonly maxLength: MediaTime;
}

export type CutPoint = Place & { readonly kind: 'cut'; readonly boundary: TransitionBoundary };
export type EdgePoint = Place & { readonly kind: EdgeSide; readonly edge: FreeEdge };
export type EditPoint = CutPoint | EdgePoint;

/** What share of a transition or fade lies before its point. */
export const SHARE_BEFORE = { cut: 0.5, head: 0, tail: 1 } as const;

export const isSameEditPoint = (a: EditPointRef | null, b: EditPointRef): boolean =>
  a?.kind === b.kind && isSameElement(a, b);

function buildEditPoints(track: TimelineTrack): EditPoint[] {
  const elements = getTransitionClips(track);
  const cuts = listTransitionBoundaries({ elements }).map(
    (boundary): CutPoint => ({
      trackId: track.id,
      elementId: boundary.outgoing.id,
      kind: 'cut',
      time: boundary.time,
      length: boundary.current?.duration ?? null,
      maxLength: boundary.maxDuration,
      boundary,
    }),
  );
  const edges = listFreeEdges({ elements }).map(
    (edge): EdgePoint => ({
      trackId: track.id,
      elementId: edge.element.id,
      kind: edge.side,
      time: edge.time,
      length: edgeFadeSpan(edge),
      maxLength: edge.element.duration,
      edge,
    }),
  );
  return [...cuts, ...edges];
}

/** They are asked for with every scroll, and tracks never change in place. */
const known = new WeakMap<TimelineTrack, readonly EditPoint[]>();

export function listEditPoints(track: TimelineTrack): readonly EditPoint[] {
  const points = known.get(track) ?? buildEditPoints(track);
  known.set(track, points);
  return points;
}

/** Null when the cut or edge is gone. */
export function findEditPoint(input: { tracks: SceneTracks; point: EditPointRef }): EditPoint | null {
  const { tracks, point } = input;
  const track = findTrackInSceneTracks({ tracks, trackId: point.trackId });
  return (track && listEditPoints(track).find((one) => isSameEditPoint(one, point))) ?? null;
}

/** A length that a transition or fade may be given, in whole ticks. */
export function clampLength({ length, maxLength }: { length: number; maxLength: MediaTime }): MediaTime {
  const longest = Math.min(maxLength, mediaTimeFromSeconds({ seconds: MAX_TRANSITION_SECONDS }));
  const shortest = mediaTimeFromSeconds({ seconds: MIN_TRANSITION_SECONDS });
  return Math.round(Math.max(shortest, Math.min(longest, length)));
}
