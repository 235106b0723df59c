/*
 * Checks which part of a 100 by 100 box a split keeps and where its line meets the edges. Each
 * case lists the kept corners clockwise, then the line's ends, as flat pairs of x and y.
 */
import { describe, expect, it } from 'vitest';
import { listKeptCorners, listLineEnds } from './split.ts';

const split = (rotation: number, centerX = 0, centerY = 0) => ({
  resolvedParams: { rotation, centerX, centerY },
  width: 100,
  height: 100,
});

const corners = (...flat: number[]) =>
  Array.from({ length: flat.length / 2 }, (_, index) => ({
    x: expect.closeTo(flat[2 * index] ?? 0),
    y: expect.closeTo(flat[2 * index + 1] ?? 0),
  }));

describe('the split mask', () => {
  it.each([
    ['the right half', split(0), [50, 0, 100, 0, 100, 100, 50, 100], [50, 0, 50, 100]],
    ['what lies below', split(90, 0, 0.25), [100, 75, 100, 100, 0, 100, 0, 75], [100, 75, 0, 75]],
    ['the lower right triangle', split(45), [100, 0, 100, 100, 0, 100], [100, 0, 0, 100]],
    ['everything when the line is left of the box', split(0, -1), [100, 0, 100, 100, 0, 100, 0, 0], []],
    ['nothing when it is right of the box', split(0, 1), [], []],
  ])('keeps %s', (_name, box, kept, ends) => {
    // A line through a corner yields that point twice, as crossing and as kept end: at 45 degrees
    // (100, 0) repeats. Repeats don't change the filled shape, so they are dropped before
    // comparing.
    const withoutRepeats = listKeptCorners(box).filter(
      ({ x, y }, index, all) =>
        all.findIndex((other) => Math.hypot(other.x - x, other.y - y) < 1e-6) === index,
    );
    expect(withoutRepeats).toEqual(corners(...kept));
    expect(listLineEnds(box)).toEqual(corners(...ends));
  });
});
