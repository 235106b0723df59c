import { createRef } from 'react';
import { Observable } from '../../editor/observable.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { getMouseTimeFromClientX, TIMELINE_DRAG_THRESHOLD_PX } from '../../model/timeline/geometry.ts';
import { TIMELINE_CONTENT_TOP_PADDING_PX } from '../../model/timeline/layout.ts';

/** A place on the screen: any pointer event. */
export interface ClientPoint {
  readonly clientX: number;
  readonly clientY: number;
}

/** Whether a press that was let go here is still a click. */
export const isNear = (a: ClientPoint, b: ClientPoint): boolean =>
  Math.max(Math.abs(a.clientX - b.clientX), Math.abs(a.clientY - b.clientY)) <= TIMELINE_DRAG_THRESHOLD_PX;

interface Size {
  readonly width: number;
  readonly height: number;
}

const UNKNOWN_SIZE: Size = { width: 1000, height: 400 };

/**
 * The panel's scrolling parts. The tracks lead; what stands above and beside them follows.
 *
 *     |        | header |
 *     | labels |--------|
 *     |        | tracks |
 */
export class TimelineStage {
  readonly header = createRef<HTMLDivElement>();
  readonly labels = createRef<HTMLDivElement>();
  readonly tracks = createRef<HTMLDivElement>();
  /** Tells of every scroll and every new size, before it is painted. */
  readonly changes = new Observable();

  // Kept here because asking the page for them, many times a frame, would make it lay itself out each time.
  #scrollLeft = 0;
  #scrollTop = 0;
  #size: Size | null = null;

  get scrollLeft(): number {
    return this.#scrollLeft;
  }

  get scrollTop(): number {
    return this.#scrollTop;
  }

  /** Of the tracks' visible part; null until it has been measured. */
  get size(): Size | null {
    return this.#size;
  }

  get width(): number {
    return this.#size?.width ?? UNKNOWN_SIZE.width;
  }

  get height(): number {
    return this.#size?.height ?? UNKNOWN_SIZE.height;
  }

  /** Keeps the size up to date until the returned function is called. */
  observe(): () => void {
    const observer = new ResizeObserver(([entry]) => {
      if (!entry) return;
      const { width, height } = entry.contentRect;
      this.#size = { width, height };
      this.follow();
    });
    if (this.tracks.current) observer.observe(this.tracks.current);
    return () => observer.disconnect();
  }

  readonly follow = (): void => {
    const tracks = this.tracks.current;
    if (!tracks) return;
    this.#scrollLeft = tracks.scrollLeft;
    this.#scrollTop = tracks.scrollTop;
    if (this.header.current) this.header.current.scrollLeft = this.#scrollLeft;
    if (this.labels.current) this.labels.current.scrollTop = this.#scrollTop;
    this.changes.notify();
  };

  scrollTo({ left = this.scrollLeft, top = this.scrollTop }: { left?: number; top?: number }): void {
    const tracks = this.tracks.current;
    if (!tracks) return;
    tracks.scrollLeft = left;
    tracks.scrollTop = top;
    this.follow();
  }

  /** Never before 0; it may lie past the last clip. */
  timeAt({ clientX }: Pick<ClientPoint, 'clientX'>, zoomLevel: number): MediaTime {
    return getMouseTimeFromClientX({
      clientX,
      zoomLevel,
      containerRect: this.#getBox(),
      scrollLeft: this.scrollLeft,
    });
  }

  /** Pixels from time 0 and from the top of the first row. */
  contentPoint({ clientX, clientY }: ClientPoint): { x: number; y: number } {
    const { left, top } = this.#getBox();
    return {
      x: clientX - left + this.scrollLeft,
      y: clientY - top + this.scrollTop - TIMELINE_CONTENT_TOP_PADDING_PX,
    };
  }

  #getBox(): DOMRect {
    return this.tracks.current?.getBoundingClientRect() ?? new DOMRect();
  }
}
