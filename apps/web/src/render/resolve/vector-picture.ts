import type { Size } from '../../core/index.ts';
import { createCanvasSurface } from '../../lib/canvas-surface.ts';
import type { Picture } from '../picture.ts';
import { getSizeStep } from '../render-size.ts';

const MAX_SIDE = 4096;

/** By width. Each size has half the pixels of the next, so all of them together weigh twice the largest. */
const copies = new WeakMap<HTMLImageElement, Map<number, OffscreenCanvas>>();

/** An SVG drawn in at least as many pixels as are shown of it; any other picture as it is. */
export function drawSharp<Source>(
  picture: Picture<Source>,
  { size, shown }: { size: Size; shown: Size },
): Picture<Source | OffscreenCanvas> {
  const { vector, original = { width: picture.width, height: picture.height } } = picture;
  if (!vector) return picture;
  const scale = Math.min(getSizeStep(size, shown), MAX_SIDE / Math.max(original.width, original.height));
  const [width = 1, height = 1] = [original.width, original.height].map(
    (side) => Math.ceil(side * scale) || 1,
  );
  const drawn = copies.get(vector) ?? new Map<number, OffscreenCanvas>();
  copies.set(vector, drawn);
  let source = drawn.get(width);
  if (source?.height !== height) {
    const { canvas, context } = createCanvasSurface({ width, height, willReadFrequently: true });
    context.drawImage(vector, 0, 0, width, height);
    source = canvas;
    drawn.set(width, source);
  }
  return { source, width, height, original };
}
