import { expect, it } from 'vitest';
import { fitThumbnail } from './thumbnail.ts';

it.each([
  [1920, 1080, 1280, 720],
  [1080, 1920, 405, 720],
  [4000, 1000, 1280, 320],
  [640, 360, 640, 360],
])('a picture of %d × %d becomes a thumbnail of %d × %d', (width, height, fitWidth, fitHeight) => {
  expect(fitThumbnail({ width, height })).toEqual({ width: fitWidth, height: fitHeight });
});
