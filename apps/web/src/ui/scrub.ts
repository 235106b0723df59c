/** Dragging a number: how far a pointer movement in pixels takes a value. */
import { clamp } from '../lib/numbers.ts';

/** Within `from` to `to`, this many pixels change the value by 1. */
export interface ScrubRange {
  readonly from: number;
  readonly to: number;
  readonly pixelsPerUnit: number;
}

export interface ScrubLimits {
  readonly min?: number;
  readonly max?: number;
}

const within = (value: number, { min = -Infinity, max = Infinity }: ScrubLimits) =>
  clamp({ value, min, max });

/**
 * Walks from range to range, each at its own speed, until the movement is spent.
 *
 *     from 0.5, 100 px:  |0.5 --80 px--> 1|1 --20 px--> 1.42|
 */
export function scrubOverRanges(
  start: number,
  pixels: number,
  ranges: readonly ScrubRange[],
  limits: ScrubLimits = {},
): number {
  const isUp = pixels > 0;
  let value = within(start, limits);
  let left = Math.abs(pixels);
  while (left > 0) {
    const range = ranges.find(({ from, to }) =>
      isUp ? from <= value && value < to : from < value && value <= to,
    );
    if (!range) break;
    const boundary = isUp ? range.to : range.from;
    const cost = Math.abs(boundary - value) * range.pixelsPerUnit;
    if (left <= cost) {
      value += ((isUp ? 1 : -1) * left) / range.pixelsPerUnit;
      break;
    }
    value = boundary;
    left -= cost;
  }
  return within(value, limits);
}
