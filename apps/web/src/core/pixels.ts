import { createCanvasSurface } from '../lib/canvas-surface.ts';
import type { Pixels } from './compositor-types.ts';
import type { FrameDescriptor } from './frame.ts';

export const isPixels = (source: object): source is Pixels => 'data' in source;
export const isFrame = (source: object): source is FrameDescriptor => 'items' in source;

export function canvasOfPixels({ data, width, height }: Pixels): OffscreenCanvas {
  const { canvas, context } = createCanvasSurface({ width, height, willReadFrequently: true });
  const bytes = new Uint8ClampedArray(data.buffer, data.byteOffset, data.length);
  context.putImageData(new ImageData(bytes, width, height), 0, 0);
  return canvas;
}

/** What a canvas can draw. */
export const toDrawable = <Source extends CanvasImageSource>(source: Source | Pixels) =>
  isPixels(source) ? canvasOfPixels(source) : source;

/** Fresh memory costs more than filling it, so a few buffers are kept for the next pictures. */
const spareBuffers: Uint8Array<ArrayBuffer>[] = [];
const SPARES = 6;

/** Holds whatever it held before. */
export function takeBuffer(length: number): Uint8Array<ArrayBuffer> {
  const index = spareBuffers.findIndex((buffer) => buffer.length === length);
  const [data = new Uint8Array(length)] = index < 0 ? [] : spareBuffers.splice(index, 1);
  return data;
}

export function giveBack({ data }: Pixels): void {
  spareBuffers.push(data);
  if (spareBuffers.length > SPARES) spareBuffers.shift();
}

/** The bytes of a film picture, straight from the decoder. */
export async function pixelsOf(picture: VideoFrame): Promise<Pixels> {
  const { width = 0, height = 0 } = picture.visibleRect ?? {};
  const data = takeBuffer(width * height * 4);
  await picture.copyTo(data, { format: 'RGBA' });
  return { data, width, height };
}

/** So many columns are turned at a time, so that what is read stays in the processor's cache. */
const STRIP = 64;

/** The same picture turned clockwise. */
export function turnPixels(pixels: Pixels, degrees: 90 | 180 | 270): Pixels {
  const { width: row, height: rows } = pixels;
  const [width, height] = degrees === 180 ? [row, rows] : [rows, row];
  // Where the first new pixel lies among the old, and how far it is to the next on its right and below it.
  const walks = {
    90: [row * (rows - 1), -row, 1],
    180: [row * rows - 1, -1, -row],
    270: [row - 1, row, -1],
  } as const;
  const [first, right, down] = walks[degrees];
  const data = takeBuffer(pixels.data.length);
  const [from, to] = [new Uint32Array(pixels.data.buffer), new Uint32Array(data.buffer)];
  for (let left = 0; left < width; left += STRIP) {
    const end = Math.min(width, left + STRIP);
    for (let y = 0; y < height; y++) {
      for (let x = left; x < end; x++) to[y * width + x] = from[first + x * right + y * down] as number;
    }
  }
  return { data, width, height };
}
