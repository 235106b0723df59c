/*
 * Checks how scrubOverRanges crosses boundaries, picks a range by direction, and stops at limits
 * and gaps.
 */
import { expect, test } from 'vitest';
import { scrubOverRanges } from './scrub.ts';

const speed = [
  { from: 0.01, to: 1, pixelsPerUnit: 160 },
  { from: 1, to: 5, pixelsPerUnit: 48 },
];
const limits = { min: 0.01, max: 5 };

test.each([
  ['over a boundary', 0.5, 100, 1.4167],
  ['down from a boundary', 1, -8, 0.95],
  ['up from the end', 5, 30, 5],
  ['far down', 3, -10_000, 0.01],
  ['from outside every range', 9, 10, 5],
])('%s', (_what, start, pixels, expected) => {
  expect(scrubOverRanges(start, pixels, speed, limits)).toBeCloseTo(expected, 4);
});

test('a gap between two ranges stops the walk', () => {
  const ranges = [
    { from: 0, to: 1, pixelsPerUnit: 10 },
    { from: 2, to: 3, pixelsPerUnit: 10 },
  ];
  // The first 5 px reach 1; no range continues upward from there, so the other 495 are dropped.
  expect(scrubOverRanges(0.5, 500, ranges)).toBe(1);
});
