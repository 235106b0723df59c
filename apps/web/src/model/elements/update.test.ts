import { expect, test } from 'vitest';
import { key } from '../../../testing/keyframes.ts';
import type { ElementUpdates, ImageElement, VideoElement } from './types.ts';
import { applyElementUpdate } from './update.ts';

const film: VideoElement = {
  id: 'film',
  type: 'video',
  name: 'film',
  mediaId: 'm',
  hidden: false,
  startTime: 0,
  duration: 1_200_000,
  sourceDuration: 1_200_000,
  trimStart: 0,
  trimEnd: 0,
  params: { opacity: 1, volume: 3 },
};
const at = (rate: number): ElementUpdates => ({ retime: { rate, maintainPitch: false } });

test.each([
  ['double speed halves it', film, at(2), 600_000],
  ['trims stay cut off', { ...film, trimStart: 120_000, trimEnd: 120_000 }, at(0.5), 1_920_000],
  ['trims given together with the speed count', film, { ...at(2), trimStart: 200_000 }, 500_000],
  [
    'without a known source its length follows from the clip',
    { ...film, sourceDuration: undefined, duration: 300_000, trimStart: 60_000, trimEnd: 60_000 },
    at(3),
    100_000,
  ],
  ['a still scales with its own length', { ...film, duration: 360_000, freezeSourceTime: 0 }, at(2), 180_000],
  ['an impossible speed is none', film, at(-1), 1_200_000],
  ['speed has a limit', film, at(9), 240_000],
])('a new speed changes the duration: %s', (_, element, patch, duration) => {
  expect(applyElementUpdate({ element, patch }).duration).toBe(duration);
});

test('the old speed comes back with the old duration', () => {
  const fast = applyElementUpdate({ element: film, patch: at(2) });
  const normal = applyElementUpdate({ element: fast, patch: { retime: undefined } });
  expect(Object.keys(normal).toSorted()).toEqual(Object.keys(film).toSorted());
  expect(normal).toEqual(film);
});

test('a picture has no speed', () => {
  const { sourceDuration: _, ...rest } = film;
  const picture: ImageElement = { ...rest, type: 'image' };
  expect(applyElementUpdate({ element: picture, patch: at(2) }).duration).toBe(picture.duration);
});

test('only the named values change, and a clip never starts before 0', () => {
  const patch = { startTime: -4000, params: { opacity: 0.5 } };
  // An effect that only a later version knows is kept, with its keys.
  const element: VideoElement = {
    ...film,
    effects: [{ id: 'a', type: 'sparkle', params: {}, enabled: true }],
    animations: { 'effects.a.params.glow': { keys: [key(0, 1)] } },
  };
  const updated = applyElementUpdate({ element, patch });
  expect(updated).toEqual({ ...element, params: { opacity: 0.5, volume: 3 } });
});

test('keyframes end with a clip that became faster', () => {
  const keys = [key(0, 0), key(1_200_000, 1)];
  const updated = applyElementUpdate({
    element: { ...film, animations: { opacity: { keys } } },
    patch: at(2),
  });
  expect(updated.animations?.opacity).toMatchObject({ keys: [{ value: 0 }, { time: 600_000, value: 0.5 }] });
});
