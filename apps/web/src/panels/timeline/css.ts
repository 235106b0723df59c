import type { CSSProperties } from 'react';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { getTimelinePixelsPerSecond } from '../../model/timeline/geometry.ts';

/**
 * Clips are placed in seconds, and the zoom is the length of a second: zooming sets this one length and draws no
 * clip anew.
 */
export const zoomStyle = (zoomLevel: number) =>
  ({ '--second': `${getTimelinePixelsPerSecond({ zoomLevel })}px` }) as CSSProperties;

export const toLength = (time: MediaTime): string => `calc(var(--second) * ${time / TICKS_PER_SECOND})`;
