import { fitCanvas } from '../../lib/canvas-surface.ts';
import type {
  Box,
  Capture,
  Compositor,
  DrawingWatch,
  FrameTime,
  Pixels,
  Size,
  TextureUpload,
} from '../compositor-types.ts';
import { canJoinFilm, frameFromBytes, hasOpaqueBytes } from '../film-frame.ts';
import type { FrameDescriptor } from '../frame.ts';
import { giveBack, isFrame, pixelsOf } from '../pixels.ts';
import { GpuDevice } from './device.ts';
import { boxAround, FramePainter, type PaintedFrame } from './painter.ts';
import { type Target, targetOf } from './targets.ts';
import { TextureStore } from './textures.ts';
import { AS_BYTES, fastestTransfer, type Transfer } from './transfer.ts';

/** A browser whose GPU fails again and again gives it back no more: only a new start helps then. */
export const GPU_LOST = '그래픽 장치와 연결이 끊겼어요. 잠시 기다려도 그대로면 앱을 다시 시작해 주세요.';

/** All that goes with a GPU context when it is lost. */
function createStage(gl: WebGL2RenderingContext) {
  const device = new GpuDevice(gl);
  const textures = new TextureStore(device);
  return { device, textures, painter: new FramePainter(device, textures) };
}

/** A frame on its way to an encoder. */
interface DrawnFrame extends PaintedFrame {
  readonly target: Target;
  /** The bytes that a film picture came in, when it is the ground: only what lies above it has to be fetched. */
  readonly film: Pixels | null;
}

export class GpuCompositor implements Compositor {
  readonly canvas = document.createElement('canvas');
  readonly #gl: WebGL2RenderingContext;
  #size: Size = this.canvas;
  #transfer: Transfer = AS_BYTES;
  #stage: ReturnType<typeof createStage>;
  /** Where frames for an encoder are drawn, and the last of them. */
  #target: Target | null = null;
  #captured: Pixels = { width: 0, height: 0, data: new Uint8Array(0) };
  /** What those bytes show, when that is known. */
  #last: PaintedFrame | null = null;

  /** When a lost GPU is back, it remembers no texture. */
  constructor({ onLost, onRestored }: { onLost: () => void; onRestored: () => void }) {
    const gl = this.canvas.getContext('webgl2', {
      antialias: false,
      depth: false,
      preserveDrawingBuffer: true,
    });
    if (!gl) throw new Error('This machine offers no WebGL2.');
    this.#gl = gl;
    this.#stage = createStage(gl);
    // The browser gives a lost context back only to those who ask for it here.
    this.canvas.addEventListener('webglcontextlost', (event) => {
      event.preventDefault();
      onLost();
    });
    this.canvas.addEventListener('webglcontextrestored', () => {
      // Only a canvas that is sized anew shows what is drawn from now on, on the page as well as in a film.
      const { width } = this.canvas;
      this.canvas.width = width;
      this.#stage = createStage(gl);
      this.#target = null;
      this.#last = null;
      onRestored();
    });
  }

  /** To be called before anything is drawn. */
  async chooseTransfer(): Promise<void> {
    this.#transfer = await fastestTransfer(this.#gl);
  }

  resize(size: Size): void {
    this.#size = size;
  }

  get prefersBytes(): boolean {
    return this.#transfer.picturesAsBytes;
  }

  get longestSide(): number {
    return this.#stage.device.largestTexture;
  }

  prepare(picture: VideoFrame): Promise<Pixels> | null {
    const { width = 0, height = 0 } = picture.visibleRect ?? {};
    const fits = Math.max(width, height) <= this.#stage.device.largestTexture;
    return this.prefersBytes && fits && hasOpaqueBytes(picture) ? pixelsOf(picture) : null;
  }

  upload(texture: TextureUpload): void {
    this.#failWhenLost();
    const { textures, painter } = this.#stage;
    textures.upload(texture);
    if (isFrame(texture.source)) painter.paint(texture.source, textures.get(texture.id).target);
  }

  release(id: string): void {
    this.#stage.textures.release(id);
  }

  draw(frame: FrameDescriptor): void {
    this.#failWhenLost();
    fitCanvas(this.canvas, this.#size);
    this.#stage.painter.paint(frame, null);
  }

  canPass(picture: VideoFrame): boolean {
    return this.#transfer.framesAsBytes && canJoinFilm(picture);
  }

  capture(frame: FrameDescriptor | null, time: FrameTime): Capture {
    this.#failWhenLost();
    if (!this.#transfer.framesAsBytes && this.#canvasTakes(this.#size)) {
      if (frame) this.draw(frame);
      const captured = new VideoFrame(this.canvas, { ...time });
      return () => captured;
    }
    const drawn = frame && this.#drawBeside(frame);
    return () => {
      if (drawn) this.#read(drawn);
      return frameFromBytes(this.#captured.data, this.#captured, time);
    };
  }

  watch(signal: AbortSignal): DrawingWatch {
    this.#failWhenLost();
    const gl = this.#gl;
    const stage = this.#stage;
    while (gl.getError() !== gl.NO_ERROR);
    return {
      lost: new Promise((_resolve, reject) => {
        this.canvas.addEventListener('webglcontextlost', () => reject(new Error(GPU_LOST)), { signal });
      }),
      check: () => {
        if (this.#stage !== stage || !stage.device.isAnswering()) throw new Error(GPU_LOST);
        if (gl.getError() !== gl.NO_ERROR)
          throw new Error('그래픽 장치가 영상을 다 그리지 못했어요. 해상도를 낮춰 주세요.');
      },
    };
  }

  /** The page goes on showing its own frame; this one has its first row on top. */
  #drawBeside(frame: FrameDescriptor): DrawnFrame {
    const target = targetOf(this.#gl, this.#target, frame.width, frame.height);
    this.#target = target;
    const painted = this.#stage.painter.paintNext(frame, target);
    this.#gl.flush();
    const film = painted.picture ? this.#stage.textures.takeBytes(painted.picture, frame) : null;
    return { ...painted, target, film };
  }

  #read(drawn: DrawnFrame): void {
    const gl = this.#gl;
    const { width, height, framebuffer } = drawn.target;
    const box = this.#changedBox(drawn);
    if (drawn.film) {
      giveBack(this.#captured);
      this.#captured = drawn.film;
    } else if (this.#captured.width !== width || this.#captured.height !== height)
      this.#captured = { width, height, data: new Uint8Array(width * height * 4) };
    this.#last = null;
    if (box.width > 0) {
      gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
      gl.pixelStorei(gl.PACK_ROW_LENGTH, width);
      gl.pixelStorei(gl.PACK_SKIP_PIXELS, box.x);
      gl.pixelStorei(gl.PACK_SKIP_ROWS, box.y);
      gl.readPixels(box.x, box.y, box.width, box.height, gl.RGBA, gl.UNSIGNED_BYTE, this.#captured.data);
      for (const name of [gl.PACK_ROW_LENGTH, gl.PACK_SKIP_PIXELS, gl.PACK_SKIP_ROWS])
        gl.pixelStorei(name, 0);
    }
    // Reading from a GPU that was lost meanwhile leaves the bytes as they were.
    this.#failWhenLost();
    this.#last = drawn;
  }

  /** Where the frame differs from the bytes that are there already. */
  #changedBox({ target: { width, height }, ground, film, above }: DrawnFrame): Box {
    if (film) return above;
    // The key of a ground names the frame's size too.
    const last = ground === this.#last?.ground ? this.#last : null;
    return ground && last ? boxAround([last.above, above]) : { x: 0, y: 0, width, height };
  }

  #canvasTakes(size: Size): boolean {
    fitCanvas(this.canvas, size);
    return this.#stage.device.hasEveryPixel(null, size);
  }

  #failWhenLost(): void {
    if (this.#gl.isContextLost()) throw new Error(GPU_LOST);
  }
}
