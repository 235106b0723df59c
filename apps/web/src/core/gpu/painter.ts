import type { FrameDescriptor, LayerItem, LayerMask } from '../frame.ts';
import { type PlannedDrawing, planFrame } from '../frame-plan.ts';
import type { GpuDevice, Mixing } from './device.ts';
import { PreparedPicture } from './picture.ts';
import type { FormulaMode, Uniforms } from './programs.ts';
import { type Target, targetOf } from './targets.ts';
import type { TextureStore } from './textures.ts';

const isLayer = (drawing: PlannedDrawing): drawing is PlannedDrawing<LayerItem> =>
  drawing.item.type === 'layer';

/** Every pixel of the target is one of the texture, the same way up. */
export const isPlainCopy = (drawing: PlannedDrawing): drawing is PlannedDrawing<LayerItem> =>
  isLayer(drawing) &&
  drawing.covers !== 0 &&
  drawing.exact !== 0 &&
  !drawing.picture &&
  drawing.acrossX > 0 &&
  drawing.downY > 0;

/** How the GPU mixes a layer by itself; null when it has to read what lies below. */
function fixedMixing({ blendMode }: LayerItem, { clear }: FrameDescriptor): Mixing | null {
  if (blendMode === 'multiply') return clear.color[3] === 1 ? blendMode : null;
  return blendMode === 'normal' || blendMode === 'screen' || blendMode === 'plus-lighter' ? blendMode : null;
}

function placeOf(
  drawing: PlannedDrawing,
  { width, height }: FrameDescriptor,
  target: Target | null,
): Uniforms {
  const size = [
    Math.hypot(drawing.acrossX, drawing.acrossY),
    Math.hypot(drawing.downX, drawing.downY),
  ] as const;
  return {
    across: [drawing.acrossX, drawing.acrossY],
    down: [drawing.downX, drawing.downY],
    origin: [drawing.originX, drawing.originY],
    frame: [width, height],
    size,
    growth: drawing.softEdges ? size.map((length) => 1 / length) : [0, 0],
    up: target ? 1 : -1,
  };
}

/** Carries out the plan of a frame. Where things go is decided there. */
export class FramePainter {
  readonly #device: GpuDevice;
  readonly #textures: TextureStore;
  /** A copy of what is drawn so far, for layers that mix with it and for effects on it. */
  #below: Target | null = null;
  readonly #belowPrepared: PreparedPicture;

  constructor(device: GpuDevice, textures: TextureStore) {
    this.#device = device;
    this.#textures = textures;
    this.#belowPrepared = new PreparedPicture(device);
  }

  /** Draws onto the target; without one onto the page's canvas, whose rows count from the bottom. Tells what it drew. */
  paint(frame: FrameDescriptor, target: Target | null): readonly PlannedDrawing[] {
    const drawings = planFrame(frame, (id) => this.#textures.get(id));
    if (!drawings[0]?.covers) this.#clear(frame, target);
    for (const drawing of drawings) {
      if (isLayer(drawing)) this.#paintLayer(drawing, frame, target);
      else this.#paintSceneEffect(drawing, frame, target);
    }
    return drawings;
  }

  #clear({ clear }: FrameDescriptor, target: Target | null): void {
    const { gl } = this.#device;
    const [red, green, blue, alpha] = clear.color;
    gl.bindFramebuffer(gl.FRAMEBUFFER, target?.framebuffer ?? null);
    gl.clearColor(red * alpha, green * alpha, blue * alpha, alpha);
    gl.clear(gl.COLOR_BUFFER_BIT);
  }

  #paintLayer(drawing: PlannedDrawing<LayerItem>, frame: FrameDescriptor, target: Target | null): void {
    const { textureId, blendMode, opacity, mask } = drawing.item;
    const texture = this.#textures.get(textureId);
    if (target && isPlainCopy(drawing)) {
      this.#copy(texture.target, target, -drawing.originX, -drawing.originY);
      return;
    }
    const outline = mask ? 'masked' : drawing.softEdges ? 'soft' : 'plain';
    const hidesBelow = texture.opaque && opacity >= 1 && blendMode === 'normal' && outline === 'plain';
    const mixing = hidesBelow ? 'replace' : fixedMixing(drawing.item, frame);
    const mixer = mixing ? 'fixed' : (blendMode as FormulaMode);
    const backdropOrigin = [drawing.boxLeft, drawing.boxTop];
    if (!target) backdropOrigin[1] = frame.height - drawing.boxTop - drawing.boxHeight;
    this.#device.run({
      program: `${mixer} ${outline}`,
      target,
      mixing: mixing ?? 'replace',
      exact: drawing.exact !== 0,
      textures: {
        picture: drawing.picture ? texture.prepared.make(texture, drawing.picture) : texture.target.texture,
        ...(mask && { mask: this.#maskOf(mask, drawing) }),
        ...(!mixing && { backdrop: this.#copyBelow(drawing, backdropOrigin, frame, target).texture }),
      },
      uniforms: {
        ...placeOf(drawing, frame, target),
        opacity,
        inverted: Number(mask?.inverted ?? false),
        backdropOrigin,
      },
    });
  }

  #paintSceneEffect(drawing: PlannedDrawing, frame: FrameDescriptor, target: Target | null): void {
    if (!drawing.picture) return;
    const { width, height } = frame;
    const below = this.#copyBelow({ boxWidth: width, boxHeight: height }, [0, 0], frame, target);
    const picture = this.#belowPrepared.make({ target: below, upsideDown: !target }, drawing.picture);
    this.#device.run({
      program: 'fixed plain',
      target,
      textures: { picture },
      uniforms: { ...placeOf(drawing, frame, target), opacity: 1 },
    });
  }

  #maskOf({ textureId }: LayerMask, { mask: softened }: PlannedDrawing): WebGLTexture {
    const texture = this.#textures.get(textureId);
    return softened ? texture.prepared.make(texture, softened) : texture.target.texture;
  }

  /** Copies a box, given in the target's own rows, to the first corner of the copy. */
  #copyBelow(
    { boxWidth, boxHeight }: Pick<PlannedDrawing, 'boxWidth' | 'boxHeight'>,
    [x = 0, y = 0]: readonly number[],
    { width, height }: FrameDescriptor,
    target: Target | null,
  ): Target {
    const { gl } = this.#device;
    this.#below = targetOf(gl, this.#below, width, height);
    gl.activeTexture(gl.TEXTURE0);
    gl.bindTexture(gl.TEXTURE_2D, this.#below.texture);
    gl.bindFramebuffer(gl.FRAMEBUFFER, target?.framebuffer ?? null);
    gl.copyTexSubImage2D(gl.TEXTURE_2D, 0, 0, 0, x, y, boxWidth, boxHeight);
    return this.#below;
  }

  /** Moving pixels as they are is many times faster than drawing them. */
  #copy(from: Target, to: Target, x: number, y: number): void {
    const { gl } = this.#device;
    gl.activeTexture(gl.TEXTURE0);
    gl.bindTexture(gl.TEXTURE_2D, to.texture);
    gl.bindFramebuffer(gl.FRAMEBUFFER, from.framebuffer);
    gl.copyTexSubImage2D(gl.TEXTURE_2D, 0, 0, 0, Math.round(x), Math.round(y), to.width, to.height);
  }
}
