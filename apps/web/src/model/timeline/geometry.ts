/** Time as pixels and back. At zoom 1 a second is 50 pixels wide. */
import { mediaTime, TICKS_PER_SECOND } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';

export const BASE_TIMELINE_PIXELS_PER_SECOND = 50;

/** The playhead and the snap indicator. */
export const TIMELINE_INDICATOR_LINE_WIDTH_PX = 2;
/** A press becomes a drag when the pointer is farther away than this along either axis. */
export const TIMELINE_DRAG_THRESHOLD_PX = 5;

export const getTimelinePixelsPerSecond = ({ zoomLevel }: { zoomLevel: number }): number =>
  BASE_TIMELINE_PIXELS_PER_SECOND * zoomLevel;

export const timelineTimeToPixels = ({ time, zoomLevel }: { time: MediaTime; zoomLevel: number }): number =>
  (time / TICKS_PER_SECOND) * getTimelinePixelsPerSecond({ zoomLevel });

/** A distance on the screen in ticks, not rounded. */
export const timelinePixelsToTicks = ({ pixels, zoomLevel }: { pixels: number; zoomLevel: number }): number =>
  (pixels / getTimelinePixelsPerSecond({ zoomLevel })) * TICKS_PER_SECOND;

const isUsableRatio = (ratio: number | undefined): ratio is number =>
  ratio !== undefined && Number.isFinite(ratio) && ratio > 0;

/** On a whole pixel of the device, so that lines stay sharp. */
export function timelineTimeToSnappedPixels(input: {
  time: MediaTime;
  zoomLevel: number;
  devicePixelRatio?: number;
}): number {
  const ratio = [input.devicePixelRatio, globalThis.devicePixelRatio].find(isUsableRatio) ?? 1;
  return Math.round(timelineTimeToPixels(input) * ratio) / ratio;
}

export const getCenteredLineLeft = (input: { centerPixel: number; lineWidthPx?: number }): number =>
  input.centerPixel - (input.lineWidthPx ?? TIMELINE_INDICATOR_LINE_WIDTH_PX) / 2;

/** The time under the pointer; it may lie past the last clip. */
export function getMouseTimeFromClientX(input: {
  clientX: number;
  containerRect: { readonly left: number };
  zoomLevel: number;
  scrollLeft: number;
}): MediaTime {
  const { clientX, containerRect, zoomLevel, scrollLeft } = input;
  const pixels = Math.max(0, clientX - containerRect.left + scrollLeft);
  return mediaTime({ ticks: Math.round(timelinePixelsToTicks({ pixels, zoomLevel })) });
}
