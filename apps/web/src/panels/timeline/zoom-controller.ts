import { useEffect, useLayoutEffect } from 'react';
import { GestureController, useGestureController, useGestureView } from '../../lib/gesture-controller.ts';
import { clamp } from '../../lib/numbers.ts';
import type { Holder } from '../../lib/use-committed-ref.ts';
import { getWheelZoomFactor, WHEEL_LINE_PX } from '../../lib/wheel.ts';
import { timelineTimeToPixels } from '../../model/timeline/geometry.ts';
import {
  TIMELINE_HORIZONTAL_WHEEL_STEP_PX,
  TIMELINE_ZOOM_ANCHOR_PLAYHEAD_THRESHOLD,
  TIMELINE_ZOOM_MAX,
  TIMELINE_ZOOM_MIN,
  zoomToSlider,
} from '../../model/timeline/zoom.ts';
import { saveView, type TimelineInputs } from './inputs.ts';

interface ZoomInputs extends Pick<TimelineInputs, 'editor' | 'stage'> {
  readonly minZoom: number;
}

type ZoomWheel = Pick<
  WheelEvent,
  'ctrlKey' | 'metaKey' | 'shiftKey' | 'deltaX' | 'deltaY' | 'deltaMode' | 'preventDefault'
>;

const SAVE_DELAY_MS = 300;

const getWheelPixels = ({ deltaY, deltaMode }: ZoomWheel) =>
  deltaMode === WheelEvent.DOM_DELTA_LINE ? deltaY * WHEEL_LINE_PX : deltaY;

/** How closely the timeline is looked at, and where; the project remembers both. */
export class ZoomController extends GestureController<ZoomInputs, never> {
  #zoomLevel: number;
  /** The zoom that the scroll offset was last fitted to, and the offset before the change. */
  #fitted: { zoomLevel: number; scrollLeft: number };
  /** The offset to return to when the view is wide again. */
  #wideScrollLeft: number | null = null;
  #wheelPixels = 0;
  #wheelFrame: number | null = null;
  #saveTimer: number | undefined;

  constructor(inputs: Holder<ZoomInputs>) {
    super(inputs);
    const { zoomLevel, scrollLeft } = inputs.current.editor.project.getTimelineViewState();
    this.#zoomLevel = clamp({ value: zoomLevel, min: TIMELINE_ZOOM_MIN, max: TIMELINE_ZOOM_MAX });
    this.#fitted = { zoomLevel: this.#zoomLevel, scrollLeft };
  }

  get zoomLevel(): number {
    return this.#zoomLevel;
  }

  readonly setZoomLevel = (zoom: number | ((current: number) => number)): void => {
    this.#fitted.scrollLeft = this.inputs.current.stage.scrollLeft;
    const zoomLevel = this.#limit(typeof zoom === 'function' ? zoom(this.#zoomLevel) : zoom);
    if (zoomLevel === this.#zoomLevel) return;
    this.#zoomLevel = zoomLevel;
    this.notify();
  };

  /** The ruler's own wheel: it zooms at once, besides the step of the whole panel. */
  readonly handleWheel = (event: ZoomWheel): void => {
    const isZoom = (event.ctrlKey || event.metaKey) && !event.shiftKey;
    if (!isZoom || Math.abs(event.deltaX) > Math.abs(event.deltaY)) return;
    this.setZoomLevel((zoom) => zoom * getWheelZoomFactor(getWheelPixels(event)));
  };

  /**
   * Fits the scroll offset to a changed zoom; the content must have its new width already. Seen from close by, the
   * playhead keeps its place on the screen.
   */
  applyZoomLayout(): void {
    const { editor, stage } = this.inputs.current;
    const { zoomLevel: previous, scrollLeft } = this.#fitted;
    if (previous === this.#zoomLevel) return;
    const time = editor.playback.getCurrentTime();
    const wasClose = this.#isClose(previous);
    if (this.#isClose(this.#zoomLevel)) {
      if (!wasClose) this.#wideScrollLeft = scrollLeft;
      const place = timelineTimeToPixels({ time, zoomLevel: previous }) - scrollLeft;
      stage.scrollTo({ left: timelineTimeToPixels({ time, zoomLevel: this.#zoomLevel }) - place });
    } else if (wasClose && this.#wideScrollLeft !== null) {
      stage.scrollTo({ left: this.#wideScrollLeft });
      this.#wideScrollLeft = null;
    }
    this.#fitted.zoomLevel = this.#zoomLevel;
    this.#saveView();
  }

  readonly saveScrollPosition = (): void => {
    clearTimeout(this.#saveTimer);
    this.#saveTimer = window.setTimeout(() => this.#saveView(), SAVE_DELAY_MS);
  };

  /** Scrolls and zooms by wheel; the page itself never does so over the panel. */
  bindWheel(area: HTMLElement): () => void {
    const options = { capture: true, passive: false };
    area.addEventListener('wheel', this.#onWheel, options);
    return () => area.removeEventListener('wheel', this.#onWheel, options);
  }

  override destroy(): void {
    super.destroy();
    clearTimeout(this.#saveTimer);
    if (this.#wheelFrame !== null) cancelAnimationFrame(this.#wheelFrame);
  }

  readonly #onWheel = (event: WheelEvent): void => {
    event.preventDefault();
    if (!event.ctrlKey && !event.metaKey) {
      this.#scroll(event);
      return;
    }
    this.#wheelPixels += getWheelPixels(event);
    this.#wheelFrame ??= requestAnimationFrame(() => {
      const factor = getWheelZoomFactor(this.#wheelPixels);
      this.#wheelPixels = 0;
      this.#wheelFrame = null;
      this.setZoomLevel((zoom) => zoom * factor);
    });
  };

  #scroll({ deltaX, deltaY, shiftKey }: WheelEvent): void {
    const { stage } = this.inputs.current;
    const isSideways = Math.abs(deltaX) > Math.abs(deltaY);
    if (!isSideways && !shiftKey) {
      stage.scrollTo({ top: stage.scrollTop + deltaY });
      return;
    }
    const max = TIMELINE_HORIZONTAL_WHEEL_STEP_PX;
    const step = clamp({ value: isSideways ? deltaX : deltaY, min: -max, max });
    stage.scrollTo({ left: stage.scrollLeft + step });
  }

  #isClose(zoomLevel: number): boolean {
    const { minZoom } = this.inputs.current;
    return zoomToSlider({ zoomLevel, minZoom }) >= TIMELINE_ZOOM_ANCHOR_PLAYHEAD_THRESHOLD;
  }

  #limit(zoomLevel: number): number {
    return clamp({ value: zoomLevel, min: this.inputs.current.minZoom, max: TIMELINE_ZOOM_MAX });
  }

  #saveView(): void {
    saveView({ ...this.inputs.current, zoomLevel: this.#zoomLevel });
  }
}

/** Makes the panel's zoom and takes it back to where the project was last looked at. */
export function useTimelineZoom(
  inputs: ZoomInputs & { area: Holder<HTMLElement | null>; isMeasured: boolean },
) {
  const { editor, stage, minZoom, area, isMeasured } = inputs;
  const zoom = useGestureController(ZoomController, inputs);
  const zoomLevel = useGestureView(zoom, () => zoom.zoomLevel);

  // Between the new width and the paint: the content must never be seen at the old offset.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the zoom is what the offset is fitted to
  useLayoutEffect(() => zoom.applyZoomLayout(), [zoom, zoomLevel]);

  // A shorter scene and a wider panel have a higher minimum.
  useEffect(() => {
    if (isMeasured) zoom.setZoomLevel((current) => Math.max(current, minZoom));
  }, [zoom, minZoom, isMeasured]);

  useLayoutEffect(() => {
    if (!isMeasured) return;
    const { scrollLeft, playheadTime } = editor.project.getTimelineViewState();
    editor.playback.seek({ time: playheadTime });
    stage.scrollTo({ left: scrollLeft }); // last: the playhead may have been out of view
    return stage.changes.subscribe(zoom.saveScrollPosition);
  }, [editor, stage, zoom, isMeasured]);

  useEffect(() => (area.current ? zoom.bindWheel(area.current) : undefined), [zoom, area]);

  return { zoom, zoomLevel };
}
