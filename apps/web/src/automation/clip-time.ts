/** Between the seconds of a clip, counted from its start on the timeline, and those of its file. */
import { getClipTimeAtSourceTime, getSourceTimeAtClipTime } from '../model/elements/retime.ts';
import type { RetimableElement } from '../model/elements/types.ts';
import { TICKS_PER_SECOND } from '../model/time/media-time.ts';

export interface SecondsRange {
  readonly start: number;
  readonly end: number;
}

type Clip = Pick<RetimableElement, 'duration' | 'trimStart' | 'retime' | 'reversed'>;

/** Seconds that differ by less are the same: 1.4 − 0.8 is not quite 0.6. */
export const EPSILON = 1e-9;

/** What overlaps by less only touches: clips are cut at whole ticks. */
export const TOUCH_SECONDS = 0.001;

export const secondsOf = (clip: Pick<Clip, 'duration'>): number => clip.duration / TICKS_PER_SECOND;

/** A reversed clip's time as it would be if it played forwards, and back. */
export const mirrored = (clip: Clip, time: number): number => (clip.reversed ? secondsOf(clip) - time : time);

export const toSourceSeconds = (clip: Clip, clipSeconds: number): number =>
  clip.trimStart / TICKS_PER_SECOND +
  getSourceTimeAtClipTime({ clipTime: mirrored(clip, clipSeconds), retime: clip.retime });

export function toClipSeconds(clip: Clip, sourceSeconds: number): number {
  const sourceTime = sourceSeconds - clip.trimStart / TICKS_PER_SECOND;
  return mirrored(clip, getClipTimeAtSourceTime({ sourceTime, retime: clip.retime }));
}
