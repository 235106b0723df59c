import { roundMediaTime, TICKS_PER_SECOND } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';
import { getSourceTimeAtClipTime } from './retime.ts';
import type { Retime, TrackElement } from './types.ts';

/** The fields of a clip that say which source it shows; only films and sounds have the last three. */
type Sourced = Pick<TrackElement, 'duration' | 'trimStart' | 'trimEnd'> & {
  readonly sourceDuration?: MediaTime;
  readonly retime?: Retime;
  readonly reversed?: boolean;
};

/** Ticks by which many roundings may have moved a clip's trims apart from its source's length. */
const ROUNDING_TICKS = 100;

/**
 * The trims of a clip that shows only the part from `from` to `to` (clip time) of this one; below 0 and past the
 * duration they reach into the spare media, and may end up negative when there is none.
 *
 *     forwards   source |--trimStart--[ from → to ]------trimEnd------|
 *     reversed   source |------trimStart------[ to ← from ]--trimEnd--|
 *
 * Cuts count in source time and round once, so the parts of a clip always meet at the same source tick.
 */
export function getTrimsOfPart(input: { element: Sourced; from: MediaTime; to: MediaTime }): {
  trimStart: MediaTime;
  trimEnd: MediaTime;
} {
  const { element, from, to } = input;
  const { duration, trimStart, trimEnd, retime, sourceDuration, reversed } = element;
  const [first, last] = reversed ? [duration - to, duration - from] : [from, to];
  const sourceAt = (clipTime: number) =>
    trimStart + roundMediaTime({ time: getSourceTimeAtClipTime({ clipTime, retime }) });
  const computed = sourceAt(duration) + trimEnd;
  // Earlier cuts may have rounded a tick away; the source's own length gives it back.
  const isKnown = sourceDuration !== undefined && Math.abs(sourceDuration - computed) < ROUNDING_TICKS;
  return {
    trimStart: sourceAt(first),
    trimEnd: last === duration ? trimEnd : (isKnown ? sourceDuration : computed) - sourceAt(last),
  };
}

/** More than the millisecond to which some containers round their times, and less than any frame. */
const JUST_BEFORE: MediaTime = TICKS_PER_SECOND / 500;

/** A reversed film enters a frame from its end: at the out point it shows the one before, not one that is cut off. */
export const getTimeJustBefore = (time: number): number => Math.max(0, time - JUST_BEFORE);
