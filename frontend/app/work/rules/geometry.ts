/**
 * Three spaces, from the outside in:
 *
 *   pointer  ── less the board's corner, ÷ the frame's zoom ──▶  screen  ── less the view, ÷ its zoom ──▶  canvas
 */
import type { Place, Point } from './nodes.ts';

/** Cards are drawn with these heights, so that their points are known without measuring. */
export const CARD = { width: 230, height: 92, leastWidth: 160, head: 44, row: 24 } as const;

export interface View extends Point {
  z: number;
}

export const HOME_VIEW: View = { x: 0, y: 0, z: 1 };
export const ZOOM_STEP = 1.2;

export const toScreen = (pointer: Point, corner: Point, frameZoom: number): Point => ({
  x: (pointer.x - corner.x) / frameZoom,
  y: (pointer.y - corner.y) / frameZoom,
});

export const toCanvas = (point: Point, view: View): Point => ({
  x: (point.x - view.x) / view.z,
  y: (point.y - view.y) / view.z,
});

/** What lies under the screen point stays there. */
export function zoomAbout(view: View, factor: number, point: Point): View {
  const z = Math.min(2, Math.max(0.4, view.z * factor));
  if (z === view.z) return view;
  const fixed = toCanvas(point, view);
  return { x: point.x - fixed.x * z, y: point.y - fixed.y * z, z };
}

/** A wheel counts in pixels, lines or pages. */
export const wheelFactor = ({ deltaY, deltaMode }: Pick<WheelEvent, 'deltaY' | 'deltaMode'>) =>
  Math.exp(-0.0015 * deltaY * ([1, 16, 400][deltaMode] ?? 1));

/** How far below a card's top a point lies: beside its slot's row, or at half the height. */
export const pointOffset = (place: Place, row = -1) =>
  row < 0 ? (place.h ?? CARD.height) / 2 : CARD.head + CARD.row * (row + 0.5);

export const inputPoint = (place: Place, row?: number): Point => ({
  x: place.x,
  y: place.y + pointOffset(place, row),
});

export const outputPoint = (place: Place): Point => ({
  x: place.x + (place.w ?? CARD.width),
  y: place.y + pointOffset(place),
});

export function linkPath(start: Point, end: Point): string {
  const middle = (start.x + end.x) / 2;
  return `M ${start.x} ${start.y} C ${middle} ${start.y}, ${middle} ${end.y}, ${end.x} ${end.y}`;
}
