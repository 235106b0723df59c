/** Which cut a transition goes to when someone names only a clip. */
import type { ElementRef, ImageElement, TrackElement, VideoElement } from '../elements/types.ts';
import { findTrackInSceneTracks } from '../project/scene-tracks.ts';
import type { SceneTracks, TimelineTrack } from '../project/types.ts';
import { mediaTimeFromSeconds } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';
import { DEFAULT_TRANSITION_SECONDS, listTransitionBoundaries, type TransitionBoundary } from './windows.ts';

export const DEFAULT_TRANSITION_TYPE = 'dissolve';

export const defaultTransitionDuration = (): MediaTime =>
  mediaTimeFromSeconds({ seconds: DEFAULT_TRANSITION_SECONDS });

/** The cut at a clip's start, or the one at its end. */
export type TransitionSide = 'before' | 'after';

export interface DefaultTransitionTarget {
  readonly trackId: string;
  readonly boundary: TransitionBoundary;
  readonly side: TransitionSide;
}

/** `ratio` is the pointer's place within a clip, from 0 to 1. */
export const sideFromClickRatio = ({ ratio }: { ratio: number }): TransitionSide =>
  ratio < 0.5 ? 'before' : 'after';

export const hasRoom = ({ maxDuration }: TransitionBoundary): boolean => maxDuration > 0;

export const takesTransitions = (element: TrackElement): element is VideoElement | ImageElement =>
  element.type === 'video' || element.type === 'image';

/** The films and pictures of a video track. */
export const getTransitionClips = (track: TimelineTrack): (VideoElement | ImageElement)[] =>
  track.type === 'video' ? track.elements.filter(takesTransitions) : [];

/** The cut on exactly this side of a clip. */
export function findTransitionTarget(input: {
  track: TimelineTrack;
  elementId: string;
  side: TransitionSide;
}): DefaultTransitionTarget | null {
  const { track, elementId, side } = input;
  const boundary = listTransitionBoundaries({ elements: getTransitionClips(track) }).find(
    ({ outgoing, incoming }) => (side === 'after' ? outgoing : incoming).id === elementId,
  );
  return boundary ? { trackId: track.id, boundary, side } : null;
}

/** The cut on the preferred side of a clip, else the one on its other side. */
export function findDefaultTransitionTarget(input: {
  track: TimelineTrack;
  elementId: string;
  preferredSide?: TransitionSide;
}): DefaultTransitionTarget | null {
  const { preferredSide: side = 'after' } = input;
  const other = side === 'after' ? 'before' : 'after';
  return findTransitionTarget({ ...input, side }) ?? findTransitionTarget({ ...input, side: other });
}

export type TransitionPick =
  | { readonly kind: 'no-selection' | 'no-boundary' }
  | { readonly kind: 'ok' | 'no-room'; readonly target: DefaultTransitionTarget };

/** The first cut with room at any of the selected clips. */
export function pickDefaultTransitionTarget(input: {
  tracks: SceneTracks;
  selection: readonly ElementRef[];
}): TransitionPick {
  const { tracks, selection } = input;
  if (selection.length === 0) return { kind: 'no-selection' };
  let tooShort: DefaultTransitionTarget | null = null;
  for (const { trackId, elementId } of selection) {
    const track = findTrackInSceneTracks({ tracks, trackId });
    const target = track && findDefaultTransitionTarget({ track, elementId });
    if (target && hasRoom(target.boundary)) return { kind: 'ok', target };
    tooShort ??= target;
  }
  return tooShort ? { kind: 'no-room', target: tooShort } : { kind: 'no-boundary' };
}
