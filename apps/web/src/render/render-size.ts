import type { CanvasSize } from '../model/project/types.ts';

/** Pixels of the rendered frame for each pixel of the project's canvas. */
export interface RenderScale {
  readonly x: number;
  readonly y: number;
}

/** Encoders take even sizes only, so a frame may be this much off the canvas's shape. */
const ROUNDING_PIXELS = 2;

/**
 * A frame of the canvas's shape is filled to its last pixel, stretched by a fraction of one where sizes were rounded;
 * in a frame of another shape the canvas stands whole in the middle.
 */
export function getRenderScale(canvas: CanvasSize | undefined, frame: CanvasSize): RenderScale {
  if (!canvas) return { x: 1, y: 1 };
  const [x, y] = [frame.width / canvas.width, frame.height / canvas.height];
  const smaller = Math.min(x, y);
  const isSameShape =
    frame.width - canvas.width * smaller < ROUNDING_PIXELS &&
    frame.height - canvas.height * smaller < ROUNDING_PIXELS;
  return isSameShape ? { x, y } : { x: smaller, y: smaller };
}
