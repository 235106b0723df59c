import { clamp } from '../../../lib/numbers.ts';
import { isSameSize } from '../../../model/project/canvas-size.ts';

/**
 * The four ways to say where something is on the preview:
 *
 *     screen     the window's client pixels                       pointer events
 *     overlay    screen pixels from the viewport's top left       handles, outlines, guides
 *     canvas     project pixels from the picture's top left       hit tests, boxes of clips
 *     position   project pixels from the picture's middle         a clip's position, snap lines
 *
 * A plain `{ x, y }` fits all of them, but none of them fits another.
 */
interface PointIn<Space> {
  readonly x: number;
  readonly y: number;
  readonly space?: Space;
}
export type OverlayPoint = PointIn<'overlay'>;
export type CanvasPoint = PointIn<'canvas'>;
export type PositionPoint = PointIn<'position'>;
/** As pointer events give it. */
export interface ScreenPoint {
  readonly clientX: number;
  readonly clientY: number;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** 1 fits the picture into the viewport. */
export const PREVIEW_ZOOM = { min: 0.25, max: 16 } as const;

/** What of the picture is seen, and how large. */
export interface View {
  /** Project pixels. */
  readonly canvas: Size;
  /** Screen pixels. */
  readonly viewport: Size;
  readonly zoom: number;
  /** What lies in the middle of the viewport. */
  readonly center: CanvasPoint;
}

const middleOf = ({ width, height }: Size): CanvasPoint => ({ x: width / 2, y: height / 2 });

export const fitView = ({ canvas, viewport }: Pick<View, 'canvas' | 'viewport'>): View => ({
  canvas,
  viewport,
  zoom: 1,
  center: middleOf(canvas),
});

/** The scale at zoom 1. */
export function getFit({ canvas, viewport }: Pick<View, 'canvas' | 'viewport'>): number {
  const isEmpty = Math.min(canvas.width, canvas.height, viewport.width, viewport.height) <= 0;
  return isEmpty ? 1 : Math.min(viewport.width / canvas.width, viewport.height / canvas.height);
}

/** Screen pixels for each project pixel. */
export const getDisplayScale = (view: View): number => getFit(view) * view.zoom;

/** A picture larger than the viewport always covers it; a smaller one stands in its middle. */
function settle(view: View): View {
  const scale = getDisplayScale(view);
  const along = (center: number, canvas: number, viewport: number) => {
    const half = viewport / (2 * scale);
    if (Math.min(canvas, viewport) <= 0 || half >= canvas / 2) return canvas / 2;
    return clamp({ value: center, min: half, max: canvas - half });
  };
  const { center, canvas, viewport } = view;
  const x = along(center.x, canvas.width, viewport.width);
  const y = along(center.y, canvas.height, viewport.height);
  return { ...view, center: { x, y } };
}

/** Another picture size starts at fit; another viewport keeps the zoom. Gives the same view when nothing changed. */
export function resizeView(view: View, { canvas, viewport }: Pick<View, 'canvas' | 'viewport'>): View {
  if (!isSameSize(view.canvas, canvas)) return fitView({ canvas, viewport });
  return isSameSize(view.viewport, viewport) ? view : settle({ ...view, viewport });
}

export const zoomTo = (view: View, zoom: number): View =>
  settle({ ...view, zoom: clamp({ value: zoom, ...PREVIEW_ZOOM }) });

/** Moves the view by a distance on the screen. */
export const panFrom = (view: View, start: CanvasPoint, { x, y }: OverlayPoint): View => {
  const scale = getDisplayScale(view);
  return settle({ ...view, center: { x: start.x + x / scale, y: start.y + y / scale } });
};

export function overlayToCanvas(view: View, { x, y }: OverlayPoint): CanvasPoint {
  const scale = getDisplayScale(view);
  const { center, viewport } = view;
  return { x: center.x + (x - viewport.width / 2) / scale, y: center.y + (y - viewport.height / 2) / scale };
}

export function canvasToOverlay(view: View, { x, y }: CanvasPoint): OverlayPoint {
  const scale = getDisplayScale(view);
  const { center, viewport } = view;
  return { x: viewport.width / 2 + (x - center.x) * scale, y: viewport.height / 2 + (y - center.y) * scale };
}

/** The picture's box, in overlay pixels. */
export function getSceneBox(view: View): Size & { readonly left: number; readonly top: number } {
  const { x: left, y: top } = canvasToOverlay(view, { x: 0, y: 0 });
  const scale = getDisplayScale(view);
  return { left, top, width: view.canvas.width * scale, height: view.canvas.height * scale };
}

export const positionToCanvas = ({ canvas }: View, { x, y }: PositionPoint): CanvasPoint => ({
  x: canvas.width / 2 + x,
  y: canvas.height / 2 + y,
});
