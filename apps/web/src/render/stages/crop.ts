import type { Box, Size } from '../../core/index.ts';
import { toDrawable } from '../../core/pixels.ts';
import { createCanvasSurface } from '../../lib/canvas-surface.ts';
import type { ElementParams } from '../../model/params/types.ts';
import type { ClipPicture } from '../picture.ts';

/** Shares of the picture's height and width that are cut away on each side. */
export interface Crop {
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
  readonly left: number;
}

const MAX_CROP = 0.45;

export function readCropFromParams({ params }: { params: ElementParams }): Crop | undefined {
  const read = (side: keyof Crop) => {
    const value = params[`crop.${side}`];
    return Number.isFinite(value) ? Math.min(MAX_CROP, Math.max(0, Number(value))) : 0;
  };
  const crop = { top: read('top'), right: read('right'), bottom: read('bottom'), left: read('left') };
  return Object.values(crop).some((amount) => amount > 0) ? crop : undefined;
}

/** What stays of a picture; all of it when the crop would leave nothing. */
export function getCropBox({ width, height }: Size, crop?: Crop): Box {
  const whole = { x: 0, y: 0, width, height };
  if (!crop) return whole;
  const [x, y] = [Math.round(width * crop.left), Math.round(height * crop.top)];
  const box = {
    x,
    y,
    // Both may have been rounded up.
    width: Math.min(width - x, Math.round(width * (1 - crop.left - crop.right))),
    height: Math.min(height - y, Math.round(height * (1 - crop.top - crop.bottom))),
  };
  return box.width < 1 || box.height < 1 ? whole : box;
}

export function getCroppedSize(size: Size, crop?: Crop): Size {
  const { width, height } = getCropBox(size, crop);
  return { width, height };
}

/** Stages change between bytes and canvas, so their canvases stay in the processor's memory. */
export const createWorkSurface = ({ width, height }: Size) =>
  createCanvasSurface({ width, height, willReadFrequently: true });

/** A box of the picture, on a new canvas of the given size. */
export function cropSource(input: { picture: ClipPicture; box: Box; size: Size }) {
  const { picture, box, size } = input;
  const surface = createWorkSurface(size);
  const [scaleX, scaleY] = [size.width / box.width, size.height / box.height];
  surface.context.imageSmoothingQuality = 'medium';
  surface.context.setTransform(scaleX, 0, 0, scaleY, -box.x * scaleX, -box.y * scaleY);
  surface.context.drawImage(toDrawable(picture.source), 0, 0, picture.width, picture.height);
  surface.context.resetTransform();
  return surface;
}
