import { createCanvasSurface } from '../lib/canvas-surface.ts';
import type { Pixels } from './compositor-types.ts';

export const isPixels = (source: object): source is Pixels => 'data' in source;

export function canvasOfPixels({ data, width, height }: Pixels): OffscreenCanvas {
  const { canvas, context } = createCanvasSurface({ width, height });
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
