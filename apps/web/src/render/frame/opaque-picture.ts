import { isOpaque } from '../../core/film-frame.ts';
import { isPixels, toDrawable } from '../../core/pixels.ts';
import { createCanvasSurface } from '../../lib/canvas-surface.ts';
import type { ClipPicture } from '../picture.ts';

type Source = ClipPicture['source'];

const known = new WeakMap<Source, boolean>();

/** Whether nothing that lies below a picture shows through it. */
export function isOpaquePicture({ source }: ClipPicture): boolean {
  if (source instanceof VideoFrame) return isOpaque(source);
  if (isPixels(source) && !source.hasAlpha) return true;
  const result = known.get(source) ?? hasOpaqueMean(source);
  known.set(source, result);
  return result;
}

/** Shrunk to one pixel, a picture with clear parts isn't quite opaque. */
function hasOpaqueMean(source: Source): boolean {
  const { context } = createCanvasSurface({ width: 1, height: 1 });
  context.imageSmoothingQuality = 'high';
  context.drawImage(toDrawable(source), 0, 0, 1, 1);
  return context.getImageData(0, 0, 1, 1).data[3] === 255;
}
