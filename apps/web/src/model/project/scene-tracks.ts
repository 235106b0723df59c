/** Reading and replacing the tracks of a scene. What does not change stays the same object. */
import { mapShared } from '../../lib/map-shared.ts';
import type { ElementRef, TrackElement } from '../elements/types.ts';
import { addMediaTime, ZERO_MEDIA_TIME } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';
import type { SceneTracks, TimelineTrack } from './types.ts';

/** Every track from the top of the screen to the bottom. A flat track index counts in this list. */
export const getDisplayTracks = ({ tracks }: { tracks: SceneTracks }): readonly TimelineTrack[] => [
  ...tracks.overlay,
  tracks.main,
  ...tracks.audio,
];

/** Every clip, track by track. */
export const getSceneElements = ({ tracks }: { tracks: SceneTracks }): readonly TrackElement[] =>
  getDisplayTracks({ tracks }).flatMap((track): readonly TrackElement[] => track.elements);

/** Where the clips that fit are, track by track. */
export const findElementRefs = (input: {
  tracks: SceneTracks;
  isWanted: (element: TrackElement) => boolean;
}): ElementRef[] =>
  getDisplayTracks(input).flatMap((track) =>
    (track.elements as readonly TrackElement[])
      .filter(input.isWanted)
      .map(({ id }) => ({ trackId: track.id, elementId: id })),
  );

export function findTrackInSceneTracks(input: {
  tracks: SceneTracks;
  trackId: string;
}): TimelineTrack | null {
  const { main, overlay, audio } = input.tracks;
  const hasId = ({ id }: TimelineTrack) => id === input.trackId;
  return hasId(main) ? main : (overlay.find(hasId) ?? audio.find(hasId) ?? null);
}

export const findElementInSceneTracks = (input: {
  tracks: SceneTracks;
  trackId: string;
  elementId: string;
}): TrackElement | null =>
  findTrackInSceneTracks(input)?.elements.find(({ id }) => id === input.elementId) ?? null;

/** Changes a track into one of the same type. */
export type TrackUpdate = <Track extends TimelineTrack>(track: Track) => Track;

export function mapSceneTracks({
  tracks,
  update,
}: {
  tracks: SceneTracks;
  update: TrackUpdate;
}): SceneTracks {
  const overlay = mapShared(tracks.overlay, (track) => update(track));
  const main = update(tracks.main);
  const audio = mapShared(tracks.audio, (track) => update(track));
  const isSame = overlay === tracks.overlay && main === tracks.main && audio === tracks.audio;
  return isSame ? tracks : { overlay, main, audio };
}

export function updateTrackInSceneTracks(input: {
  tracks: SceneTracks;
  trackId: string;
  update: TrackUpdate;
}): SceneTracks {
  const { tracks, trackId, update } = input;
  const target = findTrackInSceneTracks({ tracks, trackId });
  return target
    ? mapSceneTracks({ tracks, update: (track) => (track === target ? update(track) : track) })
    : tracks;
}

/** Replaces a track's clips. The caller sees to it that they fit its type. */
export function withElements<Track extends TimelineTrack>(
  track: Track,
  elements: readonly TrackElement[],
): Track {
  return elements === track.elements ? track : { ...track, elements };
}

/** Changes clips into ones of the same type, whatever track they are on. */
export const mapSceneElements = (input: {
  tracks: SceneTracks;
  update: (element: TrackElement) => TrackElement;
}): SceneTracks =>
  mapSceneTracks({
    tracks: input.tracks,
    update: (track) => withElements(track, mapShared<TrackElement>(track.elements, input.update)),
  });

export function updateElementInSceneTracks<Element extends TrackElement = TrackElement>(input: {
  tracks: SceneTracks;
  trackId: string;
  elementId: string;
  update: (element: Element) => TrackElement;
  elementPredicate?: ((element: TrackElement) => element is Element) | ((element: TrackElement) => boolean);
}): SceneTracks {
  const { elementId, update, elementPredicate = () => true } = input;
  return updateTrackInSceneTracks({
    ...input,
    update: (track) =>
      withElements(
        track,
        mapShared<TrackElement>(track.elements, (element) =>
          element.id === elementId && elementPredicate(element) ? update(element as Element) : element,
        ),
      ),
  });
}

/** Hidden and muted tracks count too. */
export const calculateTotalDuration = ({ tracks }: { tracks: SceneTracks }): MediaTime =>
  getSceneElements({ tracks }).reduce(
    (latest, { startTime, duration }) => Math.max(latest, addMediaTime({ a: startTime, b: duration })),
    ZERO_MEDIA_TIME,
  );
