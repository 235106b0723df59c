/*
 * Hides a box of the picture under coarse blocks. Settings are read as shares, and layOut turns
 * them into pixels of the copy at hand, while the number of blocks comes from the original. A band
 * holds only some rows of the picture, so the box is moved by the band's top before the pixels are
 * changed, and reach tells how many rows beyond it one block may need.
 */
import type { Box, Size } from '../../core/index.ts';
import { editPixels, loops } from '../../core/pixel-block.ts';
import { clamp01, readNumber } from '../../lib/numbers.ts';
import type { ElementParams } from '../../model/params/types.ts';
import { readCropFromParams } from './crop.ts';
import type { Band, PictureStage, WorkSizes } from './stage.ts';

/** The box in shares of the cropped picture, the blocks in pixels of its original. */
interface Mosaic extends Box {
  readonly blockSize: number;
}

function readMosaicFromParams({ params }: { params: ElementParams }): Mosaic | undefined {
  if (params['mosaic.enabled'] !== true) return undefined;
  return {
    x: readNumber(params['mosaic.x'], 0.25),
    y: readNumber(params['mosaic.y'], 0.25),
    width: readNumber(params['mosaic.width'], 0.5),
    height: readNumber(params['mosaic.height'], 0.5),
    blockSize: Math.max(2, readNumber(params['mosaic.blockSize'], 16)),
  };
}

/** The same part of the source, in shares of the whole picture. */
export function readUncroppedMosaic(element: { params: ElementParams }): Mosaic | undefined {
  const [mosaic, crop] = [readMosaicFromParams(element), readCropFromParams(element)];
  if (!mosaic || !crop) return mosaic;
  // Shares of the cropped picture become shares of the whole: with 0.2 cut off left and right,
  // 0.25 becomes 0.2 + 0.25 * 0.6 = 0.35.
  const across = (share: number) => crop.left + clamp01(share) * (1 - crop.left - crop.right);
  const down = (share: number) => crop.top + clamp01(share) * (1 - crop.top - crop.bottom);
  const [x, y] = [across(mosaic.x), down(mosaic.y)];
  // The right edge is mapped first and x taken off after. The sum may exceed 1, and `across` then
  // stops it at the edge of the crop.
  const width = across(clamp01(mosaic.x) + clamp01(mosaic.width)) - x;
  return { ...mosaic, x, y, width, height: down(clamp01(mosaic.y) + clamp01(mosaic.height)) - y };
}

function boxIn(size: Size, mosaic: Mosaic): Box {
  const across = (share: number) => Math.round(clamp01(share) * size.width);
  const down = (share: number) => Math.round(clamp01(share) * size.height);
  const [x, y] = [across(mosaic.x), down(mosaic.y)];
  // A box that would run out of the picture is cut off at its edge.
  const width = Math.min(across(mosaic.width), size.width - x);
  return { x, y, width, height: Math.min(down(mosaic.height), size.height - y) };
}

/** A smaller copy gets as many blocks as the original. */
function layOut(mosaic: Mosaic, { picture, original }: WorkSizes) {
  const { width, height } = boxIn(original, mosaic);
  // At least one block, which also keeps reach from dividing by 0. A box 960 pixels wide in the
  // original with blocks of 16 has 60 columns, and a copy half as large has 60 too, each 8 pixels
  // wide.
  const count = (pixels: number) => Math.max(1, Math.round(pixels / mosaic.blockSize));
  return { ...boxIn(picture, mosaic), columns: count(width), rows: count(height) };
}

function applyMosaic(band: Band, mosaic: Mosaic): void {
  const { x, y, width, height, columns, rows } = layOut(mosaic, band);
  editPixels(band.data, ({ pixels }) =>
    loops.pixelate(pixels, band.width, band.height, x, y - band.top, width, height, columns, rows),
  );
}

export const mosaicStage: PictureStage<Mosaic> = {
  read: readMosaicFromParams,
  steps: (mosaic) => [mosaic],
  apply: applyMosaic,
  reach(mosaic, sizes) {
    const { height, rows } = layOut(mosaic, sizes);
    return Math.ceil(height / rows);
  },
};
