import type { Pixels, Size } from '../compositor-types.ts';
import { frameFromBytes } from '../film-frame.ts';

/**
 * How pictures get onto the GPU and finished frames off it. With a real GPU the browser hands them over at once; where
 * the processor stands in for it, moving plain bytes is many times faster.
 */
export interface Transfer {
  readonly picturesAsBytes: boolean;
  readonly framesAsBytes: boolean;
}

export const AS_BYTES: Transfer = { picturesAsBytes: true, framesAsBytes: true };

const spareBuffers: Uint8Array<ArrayBuffer>[] = [];

/** The bytes of a film picture, straight from the decoder. */
export async function pixelsOf(picture: VideoFrame): Promise<Pixels> {
  const { width = 0, height = 0 } = picture.visibleRect ?? {};
  const length = width * height * 4;
  const index = spareBuffers.findIndex((buffer) => buffer.length === length);
  const [data = new Uint8Array(length)] = index < 0 ? [] : spareBuffers.splice(index, 1);
  await picture.copyTo(data, { format: 'RGBA' });
  return { data, width, height };
}

/** Keeps a few buffers for the next pictures. */
export function giveBack({ data }: Pixels): void {
  spareBuffers.push(data);
  if (spareBuffers.length > 4) spareBuffers.shift();
}

const TRIAL: Size = { width: 960, height: 540 };
/** Frames that the browser hands over keep a screen's colour range, so bytes may cost this much more. */
const COLOR_PENALTY_MS = 4;

/** The best of a few tries: the first ones pay for what is made only once. */
async function timeOf(work: () => unknown): Promise<number> {
  let best = Number.POSITIVE_INFINITY;
  for (let round = 0; round < 3; round++) {
    const start = performance.now();
    await work();
    best = Math.min(best, performance.now() - start);
  }
  return best;
}

/** Moves one picture each way, on a canvas of its own that goes again. */
export async function fastestTransfer(): Promise<Transfer> {
  const { width, height } = TRIAL;
  const canvas = new OffscreenCanvas(width, height);
  const gl = canvas.getContext('webgl2', { antialias: false, depth: false });
  if (!gl) return AS_BYTES;
  const bytes = new Uint8Array(width * height * 4);
  const finish = () => gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, bytes);
  const frame = () => {
    gl.clear(gl.COLOR_BUFFER_BIT);
    return new VideoFrame(canvas, { timestamp: 0 });
  };
  const handedOver = await timeOf(() => frame().close());
  const readBack = await timeOf(() => {
    gl.clear(gl.COLOR_BUFFER_BIT);
    gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, bytes);
    frameFromBytes(bytes, TRIAL, { timestamp: 0, duration: 0 }).close();
  });

  gl.bindTexture(gl.TEXTURE_2D, gl.createTexture());
  gl.texStorage2D(gl.TEXTURE_2D, 1, gl.RGBA8, width, height);
  const picture = frame();
  const upload = (source: VideoFrame | Uint8Array) => {
    const { TEXTURE_2D, RGBA, UNSIGNED_BYTE } = gl;
    if (source instanceof VideoFrame)
      gl.texSubImage2D(TEXTURE_2D, 0, 0, 0, width, height, RGBA, UNSIGNED_BYTE, source);
    else gl.texSubImage2D(TEXTURE_2D, 0, 0, 0, width, height, RGBA, UNSIGNED_BYTE, source);
    finish();
  };
  const uploaded = await timeOf(() => upload(picture));
  const copied = await timeOf(async () => {
    await picture.copyTo(bytes, { format: 'RGBA' });
    upload(bytes);
  });
  picture.close();
  gl.getExtension('WEBGL_lose_context')?.loseContext();
  return { picturesAsBytes: copied < uploaded, framesAsBytes: readBack < handedOver + COLOR_PENALTY_MS };
}
