import { clamp } from './numbers.ts';

/** Some mice turn by lines of text. */
export const WHEEL_LINE_PX = 16;

/** What a zoom is multiplied by when the wheel turns this far: at most a tenth in one step. */
export const getWheelZoomFactor = (pixels: number): number =>
  Math.exp(-clamp({ value: pixels, min: -30, max: 30 }) / 300);
