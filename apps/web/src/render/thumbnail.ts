import type { Size } from '../core/index.ts';

const MAX_WIDTH = 1280;
const MAX_HEIGHT = 720;
const JPEG_QUALITY = 0.8;

export function fitThumbnail({ width, height }: Size): Size {
  const ratio = width / height;
  const narrowed =
    width > MAX_WIDTH ? { width: MAX_WIDTH, height: Math.round(MAX_WIDTH / ratio) } : { width, height };
  return narrowed.height > MAX_HEIGHT
    ? { width: Math.round(MAX_HEIGHT * ratio), height: MAX_HEIGHT }
    : narrowed;
}

/** A picture of at most 1280 × 720, drawn by the caller, as the address of a JPEG. */
export function renderThumbnailDataUrl(
  input: Size & { draw: (target: Size & { context: CanvasRenderingContext2D }) => void },
): string {
  const size = fitThumbnail(input);
  const canvas = Object.assign(document.createElement('canvas'), size);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Could not get canvas context');
  input.draw({ context, ...size });
  return canvas.toDataURL('image/jpeg', JPEG_QUALITY);
}
