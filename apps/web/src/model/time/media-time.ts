/** Checked arithmetic on whole ticks. The compiled core counts seconds, frames and timecodes. */
import * as core from '../../core/index.ts';
import type { FrameRate, MediaTime } from './types.ts';

export { formatTimecode, mediaTimeToSeconds, type TimecodeFormat } from '../../core/index.ts';

interface Pair {
  a: MediaTime;
  b: MediaTime;
}

/** A fraction of a tick is a mistake in the code that made it: it must not reach a stored project. */
function whole(context: string, value: number): MediaTime {
  if (!Number.isInteger(value)) throw new Error(`${context}: expected an integer tick count, got ${value}`);
  return value;
}

export const TICKS_PER_SECOND = core.TICKS_PER_SECOND();
export const ZERO_MEDIA_TIME: MediaTime = 0;

export const mediaTime = ({ ticks }: { ticks: number }): MediaTime => whole('mediaTime()', ticks);

/** The nearest tick, halves away from zero. */
export function roundMediaTime({ time }: { time: number }): MediaTime {
  const size = Math.round(Math.abs(time));
  return whole('roundMediaTime()', size === 0 ? 0 : size * Math.sign(time));
}

export const addMediaTime = ({ a, b }: Pair): MediaTime => whole('addMediaTime()', a + b);
export const subMediaTime = ({ a, b }: Pair): MediaTime => whole('subMediaTime()', a - b);
export const maxMediaTime = ({ a, b }: Pair): MediaTime => (a > b ? a : b);
export const minMediaTime = ({ a, b }: Pair): MediaTime => (a < b ? a : b);

export function clampMediaTime(input: { time: MediaTime; min: MediaTime; max: MediaTime }): MediaTime {
  const { time, min, max } = input;
  return time < min ? min : Math.min(time, max);
}

export function mediaTimeFromSeconds({ seconds }: { seconds: number }): MediaTime {
  const time = core.mediaTimeFromSeconds({ seconds });
  if (time === undefined) throw new Error(`mediaTimeFromSeconds(): cannot convert ${seconds} seconds`);
  return whole('mediaTimeFromSeconds()', time);
}

/** The nearest frame start. */
export const roundFrameTime = ({ time, fps }: { time: MediaTime; fps: FrameRate }): MediaTime =>
  whole('roundFrameTime()', core.roundToFrame({ time, rate: fps }) ?? time);

/** The same for a distance, which may be negative. */
export const roundFrameTicks = ({ ticks, fps }: { ticks: number; fps: FrameRate }): number =>
  core.roundToFrame({ time: ticks, rate: fps }) ?? ticks;

/** Where a seek lands: a frame start within the duration, or its very end. */
export function snapSeekMediaTime(input: {
  time: MediaTime;
  duration: MediaTime;
  fps: FrameRate;
}): MediaTime {
  const { time, duration, fps } = input;
  return whole('snapSeekMediaTime()', core.snappedSeekTime({ time, duration, rate: fps }) ?? time);
}

/** The start of the last frame that begins before the end. */
export const lastFrameMediaTime = ({ duration, fps }: { duration: MediaTime; fps: FrameRate }): MediaTime =>
  whole('lastFrameMediaTime()', core.lastFrameTime({ duration, rate: fps }) ?? duration);

export function parseMediaTimecode(input: {
  timeCode: string;
  format: core.TimecodeFormat;
  fps?: FrameRate;
}): MediaTime | null {
  const { timeCode, format, fps } = input;
  const time = core.parseTimecode({ timeCode, format, rate: fps });
  return time === undefined ? null : whole('parseMediaTimecode()', time);
}
