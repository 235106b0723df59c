/** Constant speed: source time = clip time × rate. Results are fractions of ticks; callers round once. */
import { clamp } from '../../lib/numbers.ts';
import type { Retime } from './types.ts';

export const DEFAULT_RETIME_RATE = 1;
export const MIN_RETIME_RATE = 0.01;
export const MAX_RETIME_RATE = 5;

export const canMaintainPitch = ({ rate }: { rate: number }): boolean => Number.isFinite(rate) && rate > 0;

export const clampRetimeRate = ({ rate }: { rate: number }): number =>
  canMaintainPitch({ rate })
    ? clamp({ value: rate, min: MIN_RETIME_RATE, max: MAX_RETIME_RATE })
    : DEFAULT_RETIME_RATE;

export const shouldMaintainPitch = (input: { rate: number; maintainPitch: boolean }): boolean =>
  input.maintainPitch && canMaintainPitch(input);

export const buildConstantRetime = (input: { rate: number; maintainPitch?: boolean }): Retime => ({
  rate: clampRetimeRate(input),
  maintainPitch: input.maintainPitch ?? false,
});

const rateOf = (retime: Retime | undefined) => clampRetimeRate(retime ?? { rate: DEFAULT_RETIME_RATE });

export const getSourceTimeAtClipTime = (input: { clipTime: number; retime?: Retime }): number =>
  input.clipTime * rateOf(input.retime);

export const getClipTimeAtSourceTime = (input: { sourceTime: number; retime?: Retime }): number =>
  input.sourceTime / rateOf(input.retime);

export const getTimelineDurationForSourceSpan = (input: { sourceSpan: number; retime?: Retime }): number =>
  input.sourceSpan <= 0 ? 0 : input.sourceSpan / rateOf(input.retime);

export const getSourceSpanAtClipTime = (input: { clipTime: number; retime?: Retime }): number =>
  Math.max(0, getSourceTimeAtClipTime(input));
