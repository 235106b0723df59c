import type { Flavor } from '../lib/flavor.ts';
import { twoDigits } from '../lib/numbers.ts';
import { core } from './module.ts';

type Ticks = Flavor<number, 'ticks'>;

interface Rate {
  readonly numerator: number;
  readonly denominator: number;
}

export type TimecodeFormat = 'HH:MM:SS:FF' | 'HH:MM:SS' | 'MM:SS';

const found = (value: number) => (Number.isNaN(value) ? undefined : value);

export const TICKS_PER_SECOND = () => core.ticksPerSecond();

export const mediaTimeFromSeconds = ({ seconds }: { seconds: number }): Ticks | undefined =>
  found(core.ticksFromSeconds(seconds));

export const mediaTimeToSeconds = ({ time }: { time: Ticks }): number => core.secondsFromTicks(time);

/** The nearest frame start; halfway between two it is the later one. */
export const roundToFrame = ({ time, rate }: { time: Ticks; rate: Rate }): Ticks | undefined =>
  found(core.roundToFrame(time, rate.numerator, rate.denominator));

/** A frame start within the duration; from the end on, the duration itself. */
export const snappedSeekTime = (input: { time: Ticks; duration: Ticks; rate: Rate }): Ticks | undefined =>
  found(core.snappedSeekTime(input.time, input.duration, input.rate.numerator, input.rate.denominator));

export const lastFrameTime = ({ duration, rate }: { duration: Ticks; rate: Rate }): Ticks | undefined =>
  found(core.lastFrameTime(duration, rate.numerator, rate.denominator));

/** Hours to seconds count real time; FF is the number of the shown frame within its second. */
export function formatTimecode(input: {
  time: Ticks;
  format?: TimecodeFormat;
  rate?: Rate;
}): string | undefined {
  const { time, format = 'HH:MM:SS:FF', rate } = input;
  if (!(time >= 0 && time < Number.POSITIVE_INFINITY)) return undefined;
  const total = Math.floor(core.secondsFromTicks(time));
  const minutes = Math.floor(total / 60);
  const seconds = twoDigits(total % 60);
  if (format === 'MM:SS') return `${twoDigits(minutes)}:${seconds}`;
  const clock = `${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}:${seconds}`;
  if (format === 'HH:MM:SS') return clock;
  const frame = rate && found(core.frameWithinSecond(time, rate.numerator, rate.denominator));
  return frame === undefined ? undefined : `${clock}:${twoDigits(frame)}`;
}

/** Reads what `formatTimecode` writes. Leading fields may be missing: "2:15" is 2 seconds and 15 frames. */
export function parseTimecode(input: {
  timeCode: string;
  format: TimecodeFormat;
  rate?: Rate;
}): Ticks | undefined {
  const { timeCode, format, rate } = input;
  const text = timeCode.trim();
  if (!/^\d{1,9}(:\d{1,3})*$/.test(text)) return undefined;
  const fields = text.split(':').map(Number);
  if (fields.length > format.split(':').length) return undefined;
  const frame = format === 'HH:MM:SS:FF' ? (fields.pop() ?? 0) : 0;
  // Only the first field may run on: "90:00" is an hour and a half in "MM:SS".
  if (fields.slice(1).some((field) => field > 59)) return undefined;
  const total = fields.reduce((sum, field) => sum * 60 + field, 0);
  if (format !== 'HH:MM:SS:FF') return found(core.ticksFromSeconds(total));
  return rate && found(core.timeOfFrame(total, frame, rate.numerator, rate.denominator));
}
