import type { VideoSample } from 'mediabunny';
import { hasOpaqueBytes } from '../core/film-frame.ts';
import type { Pixels } from '../core/index.ts';
import { giveBack, pixelsOf, turnPixels } from '../core/pixels.ts';

/**
 * A picture of a film, upright and in square pixels. The same frame is always the same object, so whoever keeps a
 * copy of it (a texture, an encoded picture) can tell by identity that nothing changed.
 */
export interface DecodedVideoFrame {
  /** Seconds of the source. */
  readonly timestamp: number;
  readonly duration: number;
  readonly width: number;
  readonly height: number;
  /** The decoder's own picture, never copied; null when it has to be turned or stretched to stand upright. */
  readonly videoFrame: VideoFrame | null;
  /** The picture on a canvas, drawn when first asked for. */
  readonly canvas: OffscreenCanvas;
  /** The upright bytes of an opaque picture that only has to be turned, far cheaper than reading its canvas. */
  getTurnedPixels(): Promise<Pixels | null>;
}

/** A decoded frame of one decoder lane, which closes it when it is no longer on loan. */
export class LaneFrame implements DecodedVideoFrame {
  readonly #sample: VideoSample;
  readonly #spareCanvases: OffscreenCanvas[];
  #videoFrame: VideoFrame | null = null;
  #canvas: OffscreenCanvas | null = null;
  #turned: Promise<Pixels | null> | null = null;

  constructor(sample: VideoSample, spareCanvases: OffscreenCanvas[]) {
    this.#sample = sample;
    this.#spareCanvases = spareCanvases;
  }

  get timestamp(): number {
    return this.#sample.timestamp;
  }

  get duration(): number {
    return this.#sample.duration;
  }

  get width(): number {
    return this.#sample.displayWidth;
  }

  get height(): number {
    return this.#sample.displayHeight;
  }

  get videoFrame(): VideoFrame | null {
    const { rotation, flip, codedWidth, codedHeight } = this.#sample;
    if (rotation !== 0 || flip || codedWidth !== this.width || codedHeight !== this.height) return null;
    this.#videoFrame ??= this.#sample.toVideoFrame();
    return this.#videoFrame;
  }

  get canvas(): OffscreenCanvas {
    if (this.#canvas) return this.#canvas;
    const { width, height } = this;
    const canvas = this.#spareCanvases.pop() ?? new OffscreenCanvas(width, height);
    const context = canvas.getContext('2d');
    if (!context) throw new Error('Failed to create 2D rendering context');
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    else context.clearRect(0, 0, width, height);
    this.#sample.draw(context, 0, 0, width, height);
    this.#canvas = canvas;
    return canvas;
  }

  getTurnedPixels(): Promise<Pixels | null> {
    this.#turned ??= this.#turn();
    return this.#turned;
  }

  async #turn(): Promise<Pixels | null> {
    const { rotation, flip, codedWidth, codedHeight } = this.#sample;
    if (rotation === 0 || flip || codedWidth * codedHeight !== this.width * this.height) return null;
    this.#videoFrame ??= this.#sample.toVideoFrame();
    if (!hasOpaqueBytes(this.#videoFrame)) return null;
    const lying = await pixelsOf(this.#videoFrame);
    const upright = turnPixels(lying, rotation);
    giveBack(lying);
    return { ...upright, isLent: true };
  }

  close(): void {
    this.#sample.close();
    this.#videoFrame?.close();
    // Whoever asked has heard of a failure.
    this.#turned?.then((pixels) => pixels && giveBack(pixels)).catch(() => {});
    if (this.#canvas) this.#spareCanvases.push(this.#canvas);
  }
}
