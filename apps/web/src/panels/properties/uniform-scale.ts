import { clamp } from '../../lib/numbers.ts';
import { MIN_TRANSFORM_SCALE } from '../../model/elements/defaults.ts';

export interface Scales {
  readonly x: number;
  readonly y: number;
}

const MAX_PERCENT = 400;

/** The size of a clip as one number: that of its larger side. */
export const percentOf = ({ x, y }: Scales): number => 100 * Math.max(x, y);

export function parsePercent(text: string): number | null {
  const percent = Number.parseFloat(text);
  if (!Number.isFinite(percent)) return null;
  return Math.round(clamp({ value: percent, min: 100 * MIN_TRANSFORM_SCALE, max: MAX_PERCENT }));
}

/** Brings the larger side to the percentage and keeps the proportions. */
export function scaleTo({ x, y }: Scales, percent: number): Scales {
  const target = percent / 100;
  const larger = Math.max(x, y);
  if (larger <= 0) return { x: target, y: target };
  const scale = (value: number) => Math.max(MIN_TRANSFORM_SCALE, (value * target) / larger);
  return { x: scale(x), y: scale(y) };
}
