import type { Capture, Compositor, FrameTime, Pixels, Size, TextureUpload } from '../compositor-types.ts';
import { canJoinFilm, frameFromBytes, isOpaque } from '../film-frame.ts';
import type { FrameDescriptor } from '../frame.ts';
import { GpuDevice } from './device.ts';
import { FramePainter } from './painter.ts';
import { type Target, targetOf } from './targets.ts';
import { TextureStore } from './textures.ts';
import { AS_BYTES, fastestTransfer, pixelsOf, type Transfer } from './transfer.ts';

/** All that goes with a GPU context when it is lost. */
function createStage(gl: WebGL2RenderingContext) {
  const device = new GpuDevice(gl);
  const textures = new TextureStore(device);
  return { device, textures, painter: new FramePainter(device, textures) };
}

export class GpuCompositor implements Compositor {
  readonly canvas = document.createElement('canvas');
  readonly #gl: WebGL2RenderingContext;
  #transfer: Transfer = AS_BYTES;
  #stage: ReturnType<typeof createStage>;
  /** Where frames for an encoder are drawn, and the last of them. */
  #target: Target | null = null;
  #captured: Pixels = { width: 0, height: 0, data: new Uint8Array(0) };

  /** `onRestored` hears when a lost GPU is back: it remembers no texture. */
  constructor(onRestored: () => void) {
    const gl = this.canvas.getContext('webgl2', {
      antialias: false,
      depth: false,
      preserveDrawingBuffer: true,
    });
    if (!gl) throw new Error('This machine offers no WebGL2.');
    this.#gl = gl;
    this.#stage = createStage(gl);
    // The browser gives a lost context back only to those who ask for it here.
    this.canvas.addEventListener('webglcontextlost', (event) => event.preventDefault());
    this.canvas.addEventListener('webglcontextrestored', () => {
      this.#stage = createStage(gl);
      this.#target = null;
      onRestored();
    });
  }

  /** To be called before anything is drawn. */
  async chooseTransfer(): Promise<void> {
    this.#transfer = await fastestTransfer(this.#gl);
  }

  resize({ width, height }: Size): void {
    this.canvas.width = width;
    this.canvas.height = height;
  }

  prepare(picture: VideoFrame): Promise<Pixels> | null {
    const { width = 0, height = 0 } = picture.visibleRect ?? {};
    const fits = Math.max(width, height) <= this.#stage.device.largestTexture;
    const hasBytes = picture.format !== null && isOpaque(picture);
    return this.#transfer.picturesAsBytes && fits && hasBytes ? pixelsOf(picture) : null;
  }

  upload(texture: TextureUpload): void {
    this.#failWhenLost();
    this.#stage.textures.upload(texture);
  }

  release(id: string): void {
    this.#stage.textures.release(id);
  }

  draw(frame: FrameDescriptor): void {
    this.#failWhenLost();
    this.#stage.painter.paint(frame, null);
  }

  canPass(picture: VideoFrame): boolean {
    return this.#transfer.framesAsBytes && canJoinFilm(picture);
  }

  capture(frame: FrameDescriptor | null, time: FrameTime): Capture {
    this.#failWhenLost();
    if (!this.#transfer.framesAsBytes) {
      if (frame) this.draw(frame);
      const captured = new VideoFrame(this.canvas, { ...time });
      return () => captured;
    }
    const target = frame && this.#drawBeside(frame);
    return () => {
      if (target) this.#read(target);
      return frameFromBytes(this.#captured.data, this.#captured, time);
    };
  }

  /** The page goes on showing its own frame; this one has its first row on top. */
  #drawBeside(frame: FrameDescriptor): Target {
    this.#target = targetOf(this.#gl, this.#target, frame.width, frame.height);
    this.#stage.painter.paint(frame, this.#target);
    this.#gl.flush();
    return this.#target;
  }

  #read({ framebuffer, width, height }: Target): void {
    const gl = this.#gl;
    if (this.#captured.width !== width || this.#captured.height !== height)
      this.#captured = { width, height, data: new Uint8Array(width * height * 4) };
    gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
    gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, this.#captured.data);
    // Reading from a GPU that was lost meanwhile leaves the bytes as they were.
    this.#failWhenLost();
  }

  #failWhenLost(): void {
    if (this.#gl.isContextLost())
      throw new Error('그래픽 장치와 연결이 끊겼어요. 잠시 뒤 다시 시도해 주세요.');
  }
}
