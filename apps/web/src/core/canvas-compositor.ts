import { type CanvasSurface, createCanvasSurface } from '../lib/canvas-surface.ts';
import { blurPicture, combinedBlur, featherBlur } from './blur.ts';
import type { Compositor, FrameTime, Size, TextureUpload } from './compositor-types.ts';
import { canJoinFilm, frameFromBytes } from './film-frame.ts';
import type { BlendMode, FrameDescriptor, LayerItem, LayerMask, LayerTransform } from './frame.ts';

const OPERATIONS: Partial<Record<BlendMode, GlobalCompositeOperation>> = {
  normal: 'source-over',
  'plus-lighter': 'lighter',
};

function place(context: OffscreenCanvasRenderingContext2D, transform: LayerTransform): void {
  context.translate(transform.centerX, transform.centerY);
  context.rotate((transform.rotationDegrees * Math.PI) / 180);
  context.scale(transform.flipX ? -1 : 1, transform.flipY ? -1 : 1);
}

/** Draws the same frames without a GPU: slowly, but with nothing missing. */
export class CanvasCompositor implements Compositor {
  readonly canvas = document.createElement('canvas');
  readonly #context: CanvasRenderingContext2D;
  readonly #textures = new Map<string, OffscreenCanvas>();

  constructor() {
    const context = this.canvas.getContext('2d');
    if (!context) throw new Error('Failed to create 2D rendering context');
    this.#context = context;
  }

  resize({ width, height }: Size): void {
    this.canvas.width = width;
    this.canvas.height = height;
  }

  prepare(): null {
    return null;
  }

  /** Keeps a copy: film pictures are closed and canvases drawn on again. */
  upload({ id, source, width, height, box = { x: 0, y: 0, width, height } }: TextureUpload): void {
    if ('data' in source) throw new Error('Only a GPU takes bytes.');
    const { canvas, context } = createCanvasSurface({ width, height });
    context.drawImage(source, box.x, box.y, box.width, box.height);
    this.#textures.set(id, canvas);
  }

  release(id: string): void {
    this.#textures.delete(id);
  }

  draw(frame: FrameDescriptor): void {
    const context = this.#context;
    const { width, height } = frame;
    const [red, green, blue, alpha] = frame.clear.color;
    context.reset();
    context.fillStyle = `rgb(${red * 255} ${green * 255} ${blue * 255} / ${alpha})`;
    context.fillRect(0, 0, width, height);
    for (const item of frame.items) {
      const blur = combinedBlur(item.effectPassGroups.flat());
      if (item.type === 'layer') {
        context.globalAlpha = item.opacity;
        context.globalCompositeOperation =
          OPERATIONS[item.blendMode] ?? (item.blendMode as GlobalCompositeOperation);
        context.drawImage(this.#layer(item, frame), 0, 0);
      } else if (blur.sigmaX + blur.sigmaY > 0) {
        context.globalAlpha = 1;
        context.globalCompositeOperation = 'copy';
        context.drawImage(blurPicture(this.canvas, { width, height, ...blur }), 0, 0);
      }
    }
  }

  canPass(picture: VideoFrame): boolean {
    return canJoinFilm(picture);
  }

  capture(frame: FrameDescriptor | null, time: FrameTime): VideoFrame {
    if (frame) this.draw(frame);
    const { width, height } = this.canvas;
    return frameFromBytes(this.#context.getImageData(0, 0, width, height).data, { width, height }, time);
  }

  #texture(id: string): OffscreenCanvas {
    const texture = this.#textures.get(id);
    if (!texture) throw new Error(`The texture "${id}" was never uploaded.`);
    return texture;
  }

  /** The layer alone, on a canvas as large as the frame. */
  #layer({ textureId, transform, effectPassGroups, mask }: LayerItem, frame: Size): OffscreenCanvas {
    const { canvas, context } = createCanvasSurface(frame);
    const { width, height } = transform;
    if (!(width > 0 && height > 0)) return canvas;
    const blur = combinedBlur(effectPassGroups.flat());
    const picture = this.#texture(textureId);
    const shown =
      blur.sigmaX + blur.sigmaY > 0
        ? blurPicture(picture, { width: Math.ceil(width), height: Math.ceil(height), ...blur })
        : picture;
    context.imageSmoothingQuality = 'medium';
    place(context, transform);
    context.drawImage(shown, -width / 2, -height / 2, width, height);
    context.resetTransform();
    if (mask) this.#applyMask({ canvas, context }, mask);
    return canvas;
  }

  #applyMask({ canvas, context }: CanvasSurface, { textureId, feather, inverted }: LayerMask): void {
    const { width, height } = canvas;
    const mask = this.#texture(textureId);
    const soft = feather > 0 ? blurPicture(mask, { width, height, ...featherBlur(feather) }) : mask;
    context.globalCompositeOperation = inverted ? 'destination-out' : 'destination-in';
    context.drawImage(soft, 0, 0, width, height);
  }
}
