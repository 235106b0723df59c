/*
 * Paints a frame on one 2D canvas, item after item in list order, so each item lands on what the
 * earlier ones left there. Layers look up their pictures by id in a map of uploaded copies, and a
 * missing id throws, so uploads come before the draw that uses them. Scene effects read the canvas
 * back, blur it and replace its content. Blurs and masks are worked out on separate surfaces
 * first.
 */
import { createCanvasSurface, fitCanvas } from '../lib/canvas-surface.ts';
import { type Blur, blurPicture, combinedBlur, featherBlur } from './blur.ts';
import type {
  Capture,
  Compositor,
  DrawingWatch,
  FrameTime,
  Size,
  TextureUpload,
} from './compositor-types.ts';
import { canJoinFilm, frameFromBytes } from './film-frame.ts';
import type { BlendMode, FrameDescriptor, LayerItem, LayerMask, SceneEffectItem } from './frame.ts';
import { isFrame, toDrawable } from './pixels.ts';

type DrawingContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/**
 * Names the canvas doesn't know. A canvas ignores an unknown operation, so an unmapped
 * `plus-lighter` would be drawn as plain covering; modes not listed pass through under their own
 * names.
 */
const OPERATIONS: Partial<Record<BlendMode, GlobalCompositeOperation>> = {
  normal: 'source-over',
  'plus-lighter': 'lighter',
};

const isBlurred = ({ sigmaX, sigmaY }: Blur) => sigmaX + sigmaY > 0;

/** Draws the same frames without a GPU: slowly, but with nothing missing. */
export class CanvasCompositor implements Compositor {
  readonly prefersBytes = false;
  readonly longestSide = Number.POSITIVE_INFINITY;
  readonly canvas = document.createElement('canvas');
  readonly #context: CanvasRenderingContext2D;
  #size: Size = this.canvas;
  readonly #textures = new Map<string, OffscreenCanvas>();

  constructor() {
    const context = this.canvas.getContext('2d');
    if (!context) throw new Error('Failed to create 2D rendering context');
    this.#context = context;
  }

  /**
   * Only remembered: the canvas takes the size at the next draw, so a capture without a frame
   * still reads the old picture.
   */
  resize(size: Size): void {
    this.#size = size;
  }

  prepare(): null {
    return null;
  }

  /** Keeps a copy: film pictures are closed and canvases drawn on again. */
  upload({ id, source, width, height, box = { x: 0, y: 0, width, height } }: TextureUpload): void {
    const { canvas, context } = createCanvasSurface({ width, height });
    // A frame as source is painted over the visible canvas and then copied from it, so its own
    // textures must be there already and the previous picture is gone.
    if (isFrame(source)) this.draw(source);
    const drawable = isFrame(source) ? this.canvas : toDrawable(source);
    context.drawImage(drawable, box.x, box.y, box.width, box.height);
    this.#textures.set(id, canvas);
  }

  release(id: string): void {
    this.#textures.delete(id);
  }

  draw(frame: FrameDescriptor): void {
    fitCanvas(this.canvas, this.#size);
    const context = this.#context;
    const { width, height } = frame;
    const [red, green, blue, alpha] = frame.clear.color;
    // Without clearing first, a background with alpha below 1 would let the previous frame show
    // through.
    context.reset();
    context.fillStyle = `rgb(${red * 255} ${green * 255} ${blue * 255} / ${alpha})`;
    context.fillRect(0, 0, width, height);
    for (const item of frame.items) {
      if (item.type === 'layer') this.#drawLayer(item, frame);
      else this.#drawSceneEffect(item, frame);
    }
  }

  canPass(picture: VideoFrame): boolean {
    return canJoinFilm(picture);
  }

  /**
   * The pixels are read only when the returned function is called, so a draw in between changes
   * them; the size is fixed here.
   */
  capture(frame: FrameDescriptor | null, time: FrameTime): Capture {
    if (frame) this.draw(frame);
    const { width, height } = this.canvas;
    return () =>
      frameFromBytes(this.#context.getImageData(0, 0, width, height).data, { width, height }, time);
  }

  watch(): DrawingWatch {
    return { lost: new Promise(() => {}), check() {} };
  }

  #texture(id: string): OffscreenCanvas {
    const texture = this.#textures.get(id);
    if (!texture) throw new Error(`The texture "${id}" was never uploaded.`);
    return texture;
  }

  #drawLayer(item: LayerItem, frame: Size): void {
    const context = this.#context;
    const { opacity, blendMode, mask } = item;
    context.save();
    context.globalAlpha = opacity;
    context.globalCompositeOperation = OPERATIONS[blendMode] ?? (blendMode as GlobalCompositeOperation);
    // Masking erases across a whole canvas, so it is done apart; opacity and blending then apply
    // once, to the finished result.
    if (mask) context.drawImage(this.#masked(item, mask, frame), 0, 0);
    else this.#place(item, context);
    context.restore();
  }

  #drawSceneEffect({ effectPassGroups }: SceneEffectItem, { width, height }: Size): void {
    const blur = combinedBlur(effectPassGroups.flat());
    if (!isBlurred(blur)) return;
    const context = this.#context;
    context.save();
    // Replaces the pixels; drawn over them, translucent blur would leave the sharp picture visible
    // beneath.
    context.globalCompositeOperation = 'copy';
    context.drawImage(blurPicture(this.canvas, { width, height, ...blur }), 0, 0);
    context.restore();
  }

  #place({ textureId, transform, effectPassGroups }: LayerItem, context: DrawingContext): void {
    const { centerX, centerY, width, height, rotationDegrees, flipX, flipY } = transform;
    if (!(width > 0 && height > 0)) return;
    const picture = this.#texture(textureId);
    const blur = combinedBlur(effectPassGroups.flat());
    const size = { width: Math.ceil(width), height: Math.ceil(height) };
    context.imageSmoothingQuality = 'medium';
    // Points are flipped, then turned, then moved: unturned, a width of 100 at centre 200 spans
    // 150 to 250, flipped or not.
    context.translate(centerX, centerY);
    context.rotate((rotationDegrees * Math.PI) / 180);
    context.scale(flipX ? -1 : 1, flipY ? -1 : 1);
    const shown = isBlurred(blur) ? blurPicture(picture, { ...size, ...blur }) : picture;
    context.drawImage(shown, -width / 2, -height / 2, width, height);
  }

  /** The layer alone, on a canvas as large as the frame. */
  #masked(item: LayerItem, { textureId, feather, inverted }: LayerMask, frame: Size): OffscreenCanvas {
    const { canvas, context } = createCanvasSurface(frame);
    const { width, height } = canvas;
    this.#place(item, context);
    // The layer's placement is still set and would move and turn the mask too.
    context.resetTransform();
    const mask = this.#texture(textureId);
    const soft = feather > 0 ? blurPicture(mask, { width, height, ...featherBlur(feather) }) : mask;
    // Where the mask's alpha is 0.25, a quarter of the layer stays, or three quarters when
    // inverted.
    context.globalCompositeOperation = inverted ? 'destination-out' : 'destination-in';
    context.drawImage(soft, 0, 0, width, height);
    return canvas;
  }
}
