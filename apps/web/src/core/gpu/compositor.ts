import type {
  Box,
  Capture,
  Compositor,
  FrameTime,
  Pixels,
  Size,
  TextureUpload,
} from '../compositor-types.ts';
import { canJoinFilm, frameFromBytes, isOpaque } from '../film-frame.ts';
import type { FrameDescriptor } from '../frame.ts';
import type { PlannedDrawing } from '../frame-plan.ts';
import { GpuDevice } from './device.ts';
import { FramePainter, isPlainCopy } from './painter.ts';
import { type Target, targetOf } from './targets.ts';
import { TextureStore } from './textures.ts';
import { AS_BYTES, fastestTransfer, giveBack, pixelsOf, type Transfer } from './transfer.ts';

/** All that goes with a GPU context when it is lost. */
function createStage(gl: WebGL2RenderingContext) {
  const device = new GpuDevice(gl);
  const textures = new TextureStore(device);
  return { device, textures, painter: new FramePainter(device, textures) };
}

/** A frame on its way to an encoder. */
interface DrawnFrame {
  readonly target: Target;
  /** A film picture that fills the frame, as the bytes it came in: only what lies above it has to be fetched. */
  readonly below: Pixels | null;
  readonly box: Box;
}

function boxAround(drawings: readonly PlannedDrawing[]): Box {
  if (drawings.length === 0) return { x: 0, y: 0, width: 0, height: 0 };
  const x = Math.min(...drawings.map(({ boxLeft }) => boxLeft));
  const y = Math.min(...drawings.map(({ boxTop }) => boxTop));
  return {
    x,
    y,
    width: Math.max(...drawings.map(({ boxLeft, boxWidth }) => boxLeft + boxWidth)) - x,
    height: Math.max(...drawings.map(({ boxTop, boxHeight }) => boxTop + boxHeight)) - y,
  };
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
    const drawn = frame && this.#drawBeside(frame);
    return () => {
      if (drawn) this.#read(drawn);
      return frameFromBytes(this.#captured.data, this.#captured, time);
    };
  }

  /** The page goes on showing its own frame; this one has its first row on top. */
  #drawBeside(frame: FrameDescriptor): DrawnFrame {
    const target = targetOf(this.#gl, this.#target, frame.width, frame.height);
    this.#target = target;
    const [lowest, ...others] = this.#stage.painter.paint(frame, target);
    this.#gl.flush();
    const film =
      lowest && isPlainCopy(lowest) && this.#stage.textures.takeBytes(lowest.item.textureId, frame);
    return film
      ? { target, below: film, box: boxAround(others) }
      : { target, below: null, box: { x: 0, y: 0, ...frame } };
  }

  #read({ target, below, box }: DrawnFrame): void {
    const gl = this.#gl;
    const { width, height } = target;
    if (below) {
      giveBack(this.#captured);
      this.#captured = below;
    } else if (this.#captured.width !== width || this.#captured.height !== height)
      this.#captured = { width, height, data: new Uint8Array(width * height * 4) };
    if (box.width === 0) return;
    gl.bindFramebuffer(gl.FRAMEBUFFER, target.framebuffer);
    gl.pixelStorei(gl.PACK_ROW_LENGTH, width);
    gl.pixelStorei(gl.PACK_SKIP_PIXELS, box.x);
    gl.pixelStorei(gl.PACK_SKIP_ROWS, box.y);
    gl.readPixels(box.x, box.y, box.width, box.height, gl.RGBA, gl.UNSIGNED_BYTE, this.#captured.data);
    for (const name of [gl.PACK_ROW_LENGTH, gl.PACK_SKIP_PIXELS, gl.PACK_SKIP_ROWS]) gl.pixelStorei(name, 0);
    // Reading from a GPU that was lost meanwhile leaves the bytes as they were.
    this.#failWhenLost();
  }

  #failWhenLost(): void {
    if (this.#gl.isContextLost())
      throw new Error('그래픽 장치와 연결이 끊겼어요. 잠시 뒤 다시 시도해 주세요.');
  }
}
