/** Small scenes for tests, in seconds. */
import { expect } from 'vitest';
import type { AudioElement, ElementRef, ImageElement, VideoElement } from '../elements/types.ts';
import { getDisplayTracks } from '../project/scene-tracks.ts';
import { buildEmptyTrack, getElementEnd } from '../project/tracks.ts';
import type { SceneTracks } from '../project/types.ts';

export const SECOND = 120_000;
export const FPS = { numerator: 30, denominator: 1 };

const common = (id: string, from: number, to: number) => ({
  id,
  name: id,
  startTime: from * SECOND,
  duration: (to - from) * SECOND,
  trimStart: 0,
  trimEnd: 0,
  params: {},
});
export const picture = (id: string, from: number, to: number): ImageElement => ({
  ...common(id, from, to),
  type: 'image',
  mediaId: 'm',
  hidden: false,
});
export const film = (
  id: string,
  from: number,
  to: number,
  fields: Partial<VideoElement> = {},
): VideoElement => ({
  ...common(id, from, to),
  type: 'video',
  mediaId: 'm',
  hidden: false,
  ...fields,
});
export const sound = (id: string, from: number, to: number): AudioElement => ({
  ...common(id, from, to),
  type: 'audio',
  sourceType: 'upload',
  mediaId: 'm',
});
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
