/** Rows of clips for tests of the timeline's gestures, in seconds. */
import { expect } from 'vitest';
import type { AudioElement, ElementRef, ImageElement, VideoElement } from '../src/model/elements/types.ts';
import { getDisplayTracks } from '../src/model/project/scene-tracks.ts';
import { buildEmptyTrack, getElementEnd } from '../src/model/project/tracks.ts';
import type { SceneTracks } from '../src/model/project/types.ts';
import { TICKS_PER_SECOND as SECOND } from '../src/model/time/media-time.ts';
import { clip } from './scenes.ts';

export const picture = (id: string, from: number, to: number) =>
  clip('image', [from, to], {}, { id, name: id }) as ImageElement;

export const film = (id: string, from: number, to: number, fields: Partial<VideoElement> = {}) =>
  clip('video', [from, to], {}, { id, name: id, ...fields }) as VideoElement;

export const sound = (id: string, from: number, to: number) =>
  clip('audio', [from, to], {}, { id, name: id }) as AudioElement;

export const row = (id: string, ...elements: (ImageElement | VideoElement)[]) => ({
  ...buildEmptyTrack({ id, type: 'video' }),
  elements,
});
export const soundRow = (id: string, ...elements: AudioElement[]) => ({
  ...buildEmptyTrack({ id, type: 'audio' }),
  elements,
});
export const scene = (main: SceneTracks['main'], rest: Partial<SceneTracks> = {}): SceneTracks => ({
  overlay: [],
  audio: [],
  ...rest,
  main,
});

/** Every clip as "row:id from–to" in seconds, in the order of time. */
export const read = (tracks: SceneTracks) =>
  getDisplayTracks({ tracks }).flatMap((track) =>
    track.elements
      .toSorted((a, b) => a.startTime - b.startTime)
      .map((one) => `${track.id}:${one.id} ${one.startTime / SECOND}–${getElementEnd(one) / SECOND}`),
  );

export const findRef = (tracks: SceneTracks, elementId: string): ElementRef => {
  const track = getDisplayTracks({ tracks }).find(({ elements }) =>
    elements.some(({ id }) => id === elementId),
  );
  return { trackId: track?.id ?? '', elementId };
};

/** The same numbers in every run. */
export function randomNumbers(seed: number) {
  let state = seed;
  return (below: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
}

export function expectTidy(tracks: SceneTracks) {
  for (const track of getDisplayTracks({ tracks })) {
    const sorted = track.elements.toSorted((a, b) => a.startTime - b.startTime);
    sorted.reduce((end, one) => {
      expect(one.startTime).toBeGreaterThanOrEqual(end);
      return getElementEnd(one);
    }, 0);
  }
}
