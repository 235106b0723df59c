import { createCanvasSurface } from '../../lib/canvas-surface.ts';
import type { ElementParams } from '../../model/params/types.ts';
import type { CanvasSize } from '../../model/project/types.ts';
import type { Picture, PictureStage } from '../picture.ts';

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

/** A crop that would leave nothing leaves everything. */
export function getCroppedSize({ width, height }: CanvasSize, crop: Crop | undefined): CanvasSize {
  const size = crop && {
    width: Math.round(width * (1 - crop.left - crop.right)),
    height: Math.round(height * (1 - crop.top - crop.bottom)),
  };
  return size && size.width >= 1 && size.height >= 1 ? size : { width, height };
}

export function cropSource({ crop, ...picture }: Picture & { crop?: Crop }): Picture {
  const { source, width, height } = picture;
  const size = getCroppedSize(picture, crop);
  if (!crop || (size.width === width && size.height === height)) return picture;
  const { canvas, context } = createCanvasSurface(size);
  const [x, y] = [Math.round(width * crop.left), Math.round(height * crop.top)];
  context.drawImage(source, x, y, size.width, size.height, 0, 0, size.width, size.height);
  return { source: canvas, ...size };
}

export const cropStage: PictureStage<Crop> = {
  read: readCropFromParams,
  draw: ({ picture, settings }) => cropSource({ ...picture, crop: settings }),
};
