import { useRef, useSyncExternalStore } from 'react';
import { timelinePixelsToTicks } from '../../model/timeline/geometry.ts';
import type { TimelineStage } from './stage.ts';

/** The stretch of time whose clips are in the page: the view, and as much again on both sides. */
export interface ShownSpan {
  readonly from: number;
  readonly to: number;
  /** Clips shorter than this are too narrow to show anything inside. */
  readonly shortestWithContent: number;
}

const NARROW_PX = 12;

/**
 * Stays the same while the view moves a little, so that scrolling and zooming rarely touch the clips:
 *
 *     |------- shown span -------|
 *            |== view ==|  →
 */
export function useShownSpan(stage: TimelineStage, zoomLevel: number): ShownSpan {
  const last = useRef<ShownSpan & { readonly zoomLevel: number }>(null);
  const read = () => {
    const toTicks = (pixels: number) => timelinePixelsToTicks({ pixels, zoomLevel });
    const length = toTicks(stage.width);
    const from = toTicks(stage.scrollLeft);
    const shown = last.current;
    const isCovered = shown && shown.from <= from && shown.to >= from + length;
    const zoomed = shown ? zoomLevel / shown.zoomLevel : 1;
    if (shown && isCovered && zoomed > 0.7 && zoomed < 1.4) return shown;
    last.current = {
      from: Math.max(0, from - length),
      to: from + 2 * length,
      shortestWithContent: toTicks(NARROW_PX),
      zoomLevel,
    };
    return last.current;
  };
  return useSyncExternalStore(stage.changes.subscribe, read);
}
