import type { Flavor } from '../../lib/flavor.ts';

/** Whole ticks, 120000 a second: a point in time or a span. */
export type MediaTime = Flavor<number, 'ticks'>;

/** Frames per second as a fraction: 30000/1001 is 29.97. */
export interface FrameRate {
  readonly numerator: number;
  readonly denominator: number;
}
