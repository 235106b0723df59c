import type { FrameDescriptor } from './frame.ts';

/** A picture as bytes: straight RGBA, rows from the top. */
export interface Pixels extends Size {
  readonly data: Uint8Array<ArrayBuffer>;
  /** Without it, the picture is opaque. */
  readonly hasAlpha?: boolean;
  /** Its maker keeps the bytes: a compositor neither changes them nor uses them for other pictures. */
  readonly isLent?: boolean;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Box extends Size {
  readonly x: number;
  readonly y: number;
}

export interface TextureUpload extends Size {
  readonly id: string;
  /** Another frame is drawn with the textures as they are then. */
  readonly source: OffscreenCanvas | VideoFrame | Pixels | FrameDescriptor;
  /** The source shows only this part of the texture, the rest is clear. */
  readonly box?: Box;
}

export interface FrameTime {
  /** Microseconds. */
  readonly timestamp: number;
  readonly duration: number;
}

/**
 * Fetches a frame that was drawn for an encoder, which closes it. To be called once, before the next frame is drawn; the
 * later, the less it has to wait for the GPU.
 */
export type Capture = () => VideoFrame;

/** Watches over many frames: a GPU that is lost or asked for too much says nothing by itself, and draws black. */
export interface DrawingWatch {
  /** Fails once the GPU is known to be lost. */
  readonly lost: Promise<never>;
  /** Fails when not all was drawn. */
  check(): void;
}

/** What draws frames: the GPU, or a plain canvas on machines without one. */
export interface Compositor {
  /** Shows the last frame that was drawn. */
  readonly canvas: HTMLCanvasElement;
  readonly prefersBytes: boolean;
  /** The longest side that a captured frame can have. */
  readonly longestSide: number;
  /** From the next drawn frame on; until then the canvas goes on showing the last one. */
  resize(size: Size): void;
  /** Turns a film picture into what this compositor takes in fastest; null: it takes the picture itself. */
  prepare(picture: VideoFrame): Promise<Pixels> | null;
  upload(texture: TextureUpload): void;
  release(id: string): void;
  draw(frame: FrameDescriptor): void;
  /** Whether a film picture may go to the encoder as it is, between frames that `capture` drew. */
  canPass(picture: VideoFrame): boolean;
  /** Draws for an encoder. Null gives the last frame once more. */
  capture(frame: FrameDescriptor | null, time: FrameTime): Capture;
  /** Until the signal fires. */
  watch(signal: AbortSignal): DrawingWatch;
}
