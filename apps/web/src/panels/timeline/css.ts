import type { CSSProperties } from 'react';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { getTimelinePixelsPerSecond } from '../../model/timeline/geometry.ts';

/**
 * Clips are placed as shares of a stretch of time, and a zoom only changes the stretch's width. So the browser has to
 * lay them out anew, but nothing else: with hundreds of clips in view, new styles for each would take too long.
 * The stretch is long because browsers round its width to fractions of a pixel.
 */
const STRETCH_SECONDS = 1000;

export const stretchStyle = (zoomLevel: number): CSSProperties => ({
  width: STRETCH_SECONDS * getTimelinePixelsPerSecond({ zoomLevel }),
});

/** Left free at both ends of a clip, so that clips that touch can be told apart. */
export const CLIP_INSET_PX = 1.5;

/** A place or a length inside the stretch. */
export const toShare = (time: MediaTime) => `${(100 * time) / TICKS_PER_SECOND / STRETCH_SECONDS}%`;

/** Inside the stretch, with `inset` pixels left free at both ends. */
export const spanStyle = (startTime: MediaTime, duration: MediaTime, inset = 0): CSSProperties => ({
  left: `calc(${toShare(startTime)} + ${inset}px)`,
  width: `calc(${toShare(duration)} - ${2 * inset}px)`,
});
