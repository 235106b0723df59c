import { expect, test } from 'vitest';
import { framedZoom } from './appearance.ts';

test.each([
  ['large', 500, 1.105],
  ['small', 1000, 1],
  ['unknown', 760, 1.058],
])('a framed page at scale %s, %i wide, is zoomed by %d', (scale, width, zoom) => {
  expect(framedZoom(scale, width)).toBe(zoom);
});
