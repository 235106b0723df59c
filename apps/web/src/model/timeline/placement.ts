/**
 * On which track a clip lands. Track indexes count all tracks of a scene from the top:
 *
 *     0 … O − 1       overlay tracks
 *     O               the main track
 *     O + 1 … O + A   audio tracks
 *
 * A new audio track never goes above the first audio place, a new visual one never below the main track.
 */
import { clamp } from '../../lib/numbers.ts';
import { generateUUID } from '../../lib/uuid.ts';
import type { ElementType, TrackElement } from '../elements/types.ts';
import { getDisplayTracks, mapSceneTracks, withElements } from '../project/scene-tracks.ts';
import {
  buildEmptyTrack,
  canPlaceTimeSpansOnTrack,
  getTrackTypeForElementType,
  type TimeSpan,
} from '../project/tracks.ts';
import type { OverlayTrack, SceneTracks, TimelineTrack, TrackType } from '../project/types.ts';

export type Side = 'above' | 'below';

export type PlacementStrategy =
  /** This track, even where its clips are in the way. */
  | { readonly type: 'explicit'; readonly trackId: string }
  | { readonly type: 'firstAvailable' }
  /** The track under the pointer, else a new one beside it. */
  | {
      readonly type: 'preferIndex';
      readonly trackIndex: number;
      readonly hoverDirection: Side;
      readonly verticalDragDirection?: 'up' | 'down' | null;
      readonly createNewTrackOnly?: boolean;
    }
  | { readonly type: 'aboveSource'; readonly sourceTrackIndex: number }
  | { readonly type: 'alwaysNew'; readonly position?: 'highest' };

export type PlacementResult =
  | {
      readonly kind: 'existingTrack';
      readonly trackId: string;
      readonly trackIndex: number;
      readonly trackType: TrackType;
    }
  | {
      readonly kind: 'newTrack';
      readonly trackType: TrackType;
      readonly insertIndex: number;
      /** On which side of the hovered track the new one shows. */
      readonly insertPosition: Side | null;
    };

interface NewTrackQuery {
  tracks: SceneTracks;
  trackType: TrackType;
}

/** Where "add track" puts one: effects on top, sound at the bottom, the rest just above the main track. */
export function getDefaultInsertIndexForTrack({ tracks, trackType }: NewTrackQuery): number {
  if (trackType === 'effect') return 0;
  return trackType === 'audio' ? tracks.overlay.length + 1 + tracks.audio.length : tracks.overlay.length;
}

export const getHighestInsertIndexForTrack = ({ tracks, trackType }: NewTrackQuery): number =>
  trackType === 'audio' ? tracks.overlay.length + 1 : 0;

export function resolvePreferredNewTrackPlacement(
  input: NewTrackQuery & { preferredIndex: number; direction: Side },
): { insertIndex: number; insertPosition: Side } {
  const { tracks, trackType, preferredIndex, direction } = input;
  const main = tracks.overlay.length;
  const hovered = clamp({ value: preferredIndex, min: 0, max: main + tracks.audio.length });
  const beside = direction === 'above' ? hovered : hovered + 1;
  if (trackType === 'audio') {
    return hovered <= main
      ? { insertIndex: main + 1, insertPosition: 'below' }
      : { insertIndex: beside, insertPosition: direction };
  }
  return beside > main
    ? { insertIndex: main, insertPosition: 'above' }
    : { insertIndex: beside, insertPosition: direction };
}

type Wanted = { readonly trackType: TrackType } | { readonly elementType: ElementType };

export function resolveTrackPlacement(
  input: {
    tracks: SceneTracks;
    timeSpans: readonly TimeSpan[];
    strategy: PlacementStrategy;
  } & Wanted,
): PlacementResult | null {
  const { tracks, timeSpans, strategy } = input;
  const trackType = 'trackType' in input ? input.trackType : getTrackTypeForElementType(input);
  const display = getDisplayTracks({ tracks });

  const existing = (track: TimelineTrack): PlacementResult => ({
    kind: 'existingTrack',
    trackId: track.id,
    trackIndex: display.indexOf(track),
    trackType,
  });
  const hasRoom = (track: TimelineTrack | undefined): track is TimelineTrack =>
    track?.type === trackType && canPlaceTimeSpansOnTrack({ track, timeSpans });
  const newTrack = (insertIndex: number): PlacementResult => ({
    kind: 'newTrack',
    trackType,
    insertIndex,
    insertPosition: null,
  });
  const highest = () => newTrack(getHighestInsertIndexForTrack({ tracks, trackType }));
  const firstAvailable = () => {
    const track = display.find(hasRoom);
    return track ? existing(track) : highest();
  };

  switch (strategy.type) {
    case 'explicit': {
      const track = display.find(({ id }) => id === strategy.trackId);
      return track?.type === trackType ? existing(track) : null;
    }
    case 'firstAvailable':
      return firstAvailable();
    case 'aboveSource': {
      const above = display[strategy.sourceTrackIndex - 1];
      return hasRoom(above) ? existing(above) : firstAvailable();
    }
    case 'alwaysNew':
      return strategy.position === 'highest'
        ? highest()
        : newTrack(getDefaultInsertIndexForTrack({ tracks, trackType }));
    case 'preferIndex': {
      const { trackIndex, hoverDirection, verticalDragDirection, createNewTrackOnly } = strategy;
      const hovered = display[trackIndex];
      if (!createNewTrackOnly && hasRoom(hovered)) return existing(hovered);
      // Over a track of another type, the new one goes where the drag is heading.
      const heading = verticalDragDirection === 'up' ? 'above' : 'below';
      const direction = hovered?.type === trackType || !verticalDragDirection ? hoverDirection : heading;
      const place = resolvePreferredNewTrackPlacement({
        tracks,
        trackType,
        preferredIndex: trackIndex,
        direction,
      });
      return { kind: 'newTrack', trackType, ...place };
    }
  }
}

/** Puts a track where the index says, as far as its kind allows. */
export function insertTrack(input: {
  tracks: SceneTracks;
  track: TimelineTrack;
  index: number;
}): SceneTracks {
  const { tracks, track, index } = input;
  const { overlay, audio } = tracks;
  const insertInto = <Track>(list: readonly Track[], item: Track, at: number) =>
    list.toSpliced(clamp({ value: at, min: 0, max: list.length }), 0, item);
  return track.type === 'audio'
    ? { ...tracks, audio: insertInto(audio, track, index - overlay.length - 1) }
    : { ...tracks, overlay: insertInto<OverlayTrack>(overlay, track, index) };
}

/** Carries a placement out on the tracks that it was made for. The clips are taken as they are. */
export function applyPlacement(input: {
  tracks: SceneTracks;
  placementResult: PlacementResult;
  elements: readonly TrackElement[];
  newTrackInsertIndexOverride?: number;
}): { updatedTracks: SceneTracks; targetTrackId: string } | null {
  const { tracks, placementResult, elements, newTrackInsertIndexOverride } = input;
  if (placementResult.kind === 'newTrack') {
    const { trackType, insertIndex } = placementResult;
    const track = withElements<TimelineTrack>(
      buildEmptyTrack({ id: generateUUID(), type: trackType }),
      elements,
    );
    const index = newTrackInsertIndexOverride ?? insertIndex;
    return { updatedTracks: insertTrack({ tracks, track, index }), targetTrackId: track.id };
  }
  const target = getDisplayTracks({ tracks })[placementResult.trackIndex];
  if (!target) return null;
  const updatedTracks = mapSceneTracks({
    tracks,
    update: (track) => (track === target ? withElements(track, [...track.elements, ...elements]) : track),
  });
  return { updatedTracks, targetTrackId: target.id };
}

/** Finds a track for the clips and puts them there, all on the same one. */
export function placeElements(
  input: {
    tracks: SceneTracks;
    elements: readonly TrackElement[];
    strategy: PlacementStrategy;
    newTrackInsertIndexOverride?: number;
  } & Wanted,
): { updatedTracks: SceneTracks; targetTrackId: string } | null {
  const placementResult = resolveTrackPlacement({ ...input, timeSpans: input.elements });
  return placementResult && applyPlacement({ ...input, placementResult });
}
