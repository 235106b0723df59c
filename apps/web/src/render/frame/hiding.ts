/** What one clip hides of another one below it. */
import { isOpaque } from '../../core/film-frame.ts';
import type { LayerTransform } from '../../core/frame.ts';
import type { Pixels, Size } from '../../core/index.ts';
import { isPixels } from '../../core/pixels.ts';
import { createCanvasSurface } from '../../lib/canvas-surface.ts';
import { turn } from '../../lib/points.ts';
import type { ClipPicture } from '../picture.ts';

/** How far a box reaches in a direction. */
function reachOf(box: LayerTransform, degrees: number): number {
  const { centerX, centerY, width, height, rotationDegrees } = box;
  const across = turn(width / 2, 0, rotationDegrees - degrees).x;
  const down = turn(0, height / 2, rotationDegrees - degrees).x;
  return turn(centerX, centerY, -degrees).x + Math.abs(across) + Math.abs(down);
}

/** Whether nothing of a box shows beside another one: on each side of that, it or the canvas ends sooner. */
export const hides = (above: LayerTransform, below: LayerTransform, canvas: LayerTransform): boolean =>
  [0, 90, 180, 270].every((side) => {
    const direction = above.rotationDegrees + side;
    const shown = Math.min(reachOf(below, direction), reachOf(canvas, direction));
    return shown < reachOf(above, direction) + 1;
  });

type Source = ClipPicture['source'];

/** A copy with sides of at most this many pixels is read at once, and still has the small clear corner of a photo. */
const MAX_SIDE = 512;

function readSmallCopy(source: Exclude<Source, Pixels>, size: Size): Uint8ClampedArray {
  const [width, height] = [Math.min(size.width, MAX_SIDE), Math.min(size.height, MAX_SIDE)];
  const { context } = createCanvasSurface({ width, height, willReadFrequently: true });
  context.drawImage(source, 0, 0, width, height);
  return context.getImageData(0, 0, width, height).data;
}

function hasClearPixels({ source, ...size }: ClipPicture): boolean {
  const data = isPixels(source) ? source.data : readSmallCopy(source, size);
  for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha] !== 255) return true;
  return false;
}

const opaque = new WeakMap<Source, boolean>();

/** Whether nothing shows through a picture. */
export function isOpaquePicture(picture: ClipPicture): boolean {
  const { source } = picture;
  if (source instanceof VideoFrame) return isOpaque(source);
  if (isPixels(source) && !source.hasAlpha) return true;
  const result = opaque.get(source) ?? !hasClearPixels(picture);
  opaque.set(source, result);
  return result;
}
