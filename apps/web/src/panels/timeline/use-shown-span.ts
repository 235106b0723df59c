import { useRef, useSyncExternalStore } from 'react';
import type { TrackElement } from '../../model/elements/types.ts';
import { getElementEnd } from '../../model/project/tracks.ts';
import { timelinePixelsToTicks } from '../../model/timeline/geometry.ts';
import type { TimelineStage } from './stage.ts';

/** The part of the timeline whose clips are in the page: the view, and a little more on every side. */
export interface ShownSpan {
  /** Ticks. */
  readonly from: number;
  readonly to: number;
  /** Pixels of the tracks' content. */
  readonly top: number;
  readonly bottom: number;
  /** Length of a pixel in ticks. */
  readonly pixel: number;
}

const MARGIN = 0.1;

/**
 * Stays the same while the view moves a little, so that scrolling and zooming rarely touch the clips:
 *
 *     |----- shown span -----|
 *          |== view ==|  →
 */
export function useShownSpan(stage: TimelineStage, zoomLevel: number): ShownSpan {
  const last = useRef<ShownSpan & { readonly zoomLevel: number }>(null);
  const read = () => {
    const toTicks = (pixels: number) => timelinePixelsToTicks({ pixels, zoomLevel });
    const { scrollLeft, scrollTop, width, height } = stage;
    const view = {
      from: toTicks(scrollLeft),
      to: toTicks(scrollLeft + width),
      top: scrollTop,
      bottom: scrollTop + height,
    };
    const shown = last.current;
    const isCovered =
      shown &&
      shown.from <= view.from &&
      shown.to >= view.to &&
      shown.top <= view.top &&
      shown.bottom >= view.bottom;
    const zoomed = shown ? zoomLevel / shown.zoomLevel : 1;
    if (shown && isCovered && zoomed > 0.8 && zoomed < 1.5) return shown;
    const [besides, above] = [toTicks(width * MARGIN), height * MARGIN];
    last.current = {
      from: Math.max(0, view.from - besides),
      to: view.to + besides,
      top: Math.max(0, view.top - above),
      bottom: view.bottom + above,
      pixel: toTicks(1),
      zoomLevel,
    };
    return last.current;
  };
  return useSyncExternalStore(stage.changes.subscribe, read);
}

export const isInSpan = (element: TrackElement, { from, to }: ShownSpan): boolean =>
  element.startTime <= to && getElementEnd(element) >= from;
