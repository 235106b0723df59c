import type { Size } from '../compositor-types.ts';
import { frameFromBytes } from '../film-frame.ts';
import { createTexture } from './targets.ts';

/**
 * How pictures get onto the GPU and finished frames off it. With a real GPU the browser hands them over at once; where
 * the processor stands in for it, moving plain bytes is many times faster.
 */
export interface Transfer {
  readonly picturesAsBytes: boolean;
  readonly framesAsBytes: boolean;
}

export const AS_BYTES: Transfer = { picturesAsBytes: true, framesAsBytes: true };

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

/** Moves a picture each way over a canvas that nobody looks at yet. */
export async function fastestTransfer(gl: WebGL2RenderingContext): Promise<Transfer> {
  const { width, height } = TRIAL;
  const { canvas, TEXTURE_2D, RGBA, UNSIGNED_BYTE } = gl;
  Object.assign(canvas, TRIAL);
  const bytes = new Uint8Array(width * height * 4);
  const draw = () => gl.clear(gl.COLOR_BUFFER_BIT);
  const frame = () => {
    draw();
    return new VideoFrame(canvas, { timestamp: 0 });
  };
  const handedOver = await timeOf(() => frame().close());
  const readBack = await timeOf(() => {
    draw();
    gl.readPixels(0, 0, width, height, RGBA, UNSIGNED_BYTE, bytes);
    frameFromBytes(bytes, TRIAL, { timestamp: 0, duration: 0 }).close();
  });

  const texture = createTexture(gl, width, height);
  const place = [TEXTURE_2D, 0, 0, 0, width, height, RGBA, UNSIGNED_BYTE] as const;
  const finish = () => gl.readPixels(0, 0, 1, 1, RGBA, UNSIGNED_BYTE, bytes);
  const picture = frame();
  const uploaded = await timeOf(() => {
    gl.texSubImage2D(...place, picture);
    finish();
  });
  const copied = await timeOf(async () => {
    await picture.copyTo(bytes, { format: 'RGBA' });
    gl.texSubImage2D(...place, bytes);
    finish();
  });
  picture.close();
  gl.deleteTexture(texture);
  return { picturesAsBytes: copied < uploaded, framesAsBytes: readBack < handedOver + COLOR_PENALTY_MS };
}
