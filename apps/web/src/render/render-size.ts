import type { ElementTransform } from '../model/elements/transform.ts';
import type { CanvasSize } from '../model/project/types.ts';

/** Pixels of the rendered frame for each pixel of the project's canvas. */
export interface RenderScale {
  readonly x: number;
  readonly y: number;
}

/** A frame in pixels, and the project's canvas that it shows. */
export interface RenderPlace {
  readonly frame: CanvasSize;
  readonly canvas: CanvasSize;
  readonly scale: RenderScale;
}

/** Encoders take even sizes only, so a frame may be this much off the canvas's shape. */
const ROUNDING_PIXELS = 2;

/**
 * A frame of the canvas's shape is filled to its last pixel, stretched by a fraction of one where sizes were rounded;
 * in a frame of another shape the canvas stands whole in the middle.
 */
export function getRenderPlace(canvas: CanvasSize | undefined, { width, height }: CanvasSize): RenderPlace {
  const frame = { width, height };
  if (!canvas) return { frame, canvas: frame, scale: { x: 1, y: 1 } };
  const scale = { x: width / canvas.width, y: height / canvas.height };
  const smaller = Math.min(scale.x, scale.y);
  const isSameShape =
    width - canvas.width * smaller < ROUNDING_PIXELS && height - canvas.height * smaller < ROUNDING_PIXELS;
  return { frame, canvas, scale: isSameShape ? scale : { x: smaller, y: smaller } };
}

/** How much a picture is scaled to fit into the canvas whole. */
export const fitScale = (canvas: CanvasSize, source: CanvasSize): number =>
  Math.min(canvas.width / source.width, canvas.height / source.height);

/** The size of a placed picture in the frame. */
export function getDrawnSize(
  source: CanvasSize,
  { scaleX, scaleY }: Pick<ElementTransform, 'scaleX' | 'scaleY'>,
  { canvas, scale }: RenderPlace,
): CanvasSize {
  const fit = fitScale(canvas, source);
  return {
    width: Math.abs(source.width * fit * scaleX * scale.x),
    height: Math.abs(source.height * fit * scaleY * scale.y),
  };
}

/** The scale at which a picture has a pixel for each one shown, in a few steps: a zoom must not make it anew at each frame. */
export function getSizeStep(size: CanvasSize, shown: CanvasSize): number {
  return (
    Math.SQRT2 ** Math.ceil(2 * Math.log2(Math.max(shown.width / size.width, shown.height / size.height)))
  );
}
