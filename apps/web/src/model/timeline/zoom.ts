import { clamp } from '../../lib/numbers.ts';
import { TICKS_PER_SECOND } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';
import { BASE_TIMELINE_PIXELS_PER_SECOND } from './geometry.ts';

export const TIMELINE_ZOOM_MIN = 0.02;
export const TIMELINE_ZOOM_MAX = 100;
export const TIMELINE_ZOOM_BUTTON_FACTOR = 1.7;
/** From this slider position on, a zoom keeps the playhead where it stands in the view. */
export const TIMELINE_ZOOM_ANCHOR_PLAYHEAD_THRESHOLD = 0.15;
/** The farthest one wheel event scrolls sideways. */
export const TIMELINE_HORIZONTAL_WHEEL_STEP_PX = 40;

const DEFAULT_WIDTH = 1000;

/** The zoom at which all clips fill an eighth of the width. */
export function getTimelineZoomMin(input: { duration: MediaTime; containerWidth?: number }): number {
  const { duration, containerWidth = DEFAULT_WIDTH } = input;
  const seconds = Math.max(duration / TICKS_PER_SECOND, 1);
  const zoom = (containerWidth * 0.125) / (seconds * BASE_TIMELINE_PIXELS_PER_SECOND);
  return clamp({ value: zoom, min: TIMELINE_ZOOM_MIN, max: TIMELINE_ZOOM_MAX });
}

/** The empty room after the last clip: the closer the view, the less of it. */
export function getTimelinePaddingPx(input: {
  containerWidth: number;
  zoomLevel: number;
  minZoom: number;
}): number {
  const { containerWidth, zoomLevel, minZoom } = input;
  const progress = minZoom < TIMELINE_ZOOM_MAX ? (zoomLevel - minZoom) / (TIMELINE_ZOOM_MAX - minZoom) : 0;
  return containerWidth * (0.75 - 0.6 * Math.min(progress / 0.2, 1));
}

/** Equal steps of the slider multiply the zoom by the same factor. */
export function sliderToZoom(input: { sliderPosition: number; minZoom: number; maxZoom?: number }): number {
  const { sliderPosition, minZoom, maxZoom = TIMELINE_ZOOM_MAX } = input;
  return minZoom * (maxZoom / minZoom) ** clamp({ value: sliderPosition, min: 0, max: 1 });
}

export function zoomToSlider(input: { zoomLevel: number; minZoom: number; maxZoom?: number }): number {
  const { zoomLevel, minZoom, maxZoom = TIMELINE_ZOOM_MAX } = input;
  if (minZoom >= maxZoom) return 0;
  const zoom = clamp({ value: zoomLevel, min: minZoom, max: maxZoom });
  return Math.log(zoom / minZoom) / Math.log(maxZoom / minZoom);
}
