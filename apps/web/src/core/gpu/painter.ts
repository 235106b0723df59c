import type { Box } from '../compositor-types.ts';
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
const isPlainCopy = (drawing: PlannedDrawing): drawing is PlannedDrawing<LayerItem> =>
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

/** What a frame consists of, for those who know parts of it already. */
export interface PaintedFrame {
  /** Tells apart what fills the frame at the bottom; null when nothing does. */
  readonly ground: string | null;
  /** The id of the texture that is the ground. */
  readonly picture: string | null;
  /** All that lies above the ground. */
  readonly above: Box;
}

const boxOf = ({ boxLeft, boxTop, boxWidth, boxHeight }: PlannedDrawing): Box => ({
  x: boxLeft,
  y: boxTop,
  width: boxWidth,
  height: boxHeight,
});

export function boxAround(boxes: readonly Box[]): Box {
  const filled = boxes.filter(({ width, height }) => width * height > 0);
  if (filled.length === 0) return { x: 0, y: 0, width: 0, height: 0 };
  const x = Math.min(...filled.map((box) => box.x));
  const y = Math.min(...filled.map((box) => box.y));
  return {
    x,
    y,
    width: Math.max(...filled.map((box) => box.x + box.width)) - x,
    height: Math.max(...filled.map((box) => box.y + box.height)) - y,
  };
}

/** Carries out the plan of a frame. Where things go is decided there. */
export class FramePainter {
  readonly #device: GpuDevice;
  readonly #textures: TextureStore;
  /** A copy of what is drawn so far, for layers that mix with it and for effects on it. */
  #below: Target | null = null;
  readonly #belowPrepared: PreparedPicture;
  /** The lowest drawings of the last frames, as long as they stay the same. */
  #ground: { readonly key: string; readonly target: Target | null } = { key: '', target: null };
  #lastKeys: readonly string[] = [];

  constructor(device: GpuDevice, textures: TextureStore) {
    this.#device = device;
    this.#textures = textures;
    this.#belowPrepared = new PreparedPicture(device);
  }

  /** Draws onto the target; without one onto the page's canvas, whose rows count from the bottom. */
  paint(frame: FrameDescriptor, target: Target | null): void {
    this.#paintAll(this.#plan(frame), frame, target);
  }

  /** Draws the next of many frames onto the target. What stays the same at the bottom is drawn once and then copied. */
  paintNext(frame: FrameDescriptor, target: Target): PaintedFrame {
    const drawings = this.#plan(frame);
    const keys = drawings.map((drawing) => this.#keyOf(drawing, frame));
    const changed = keys.findIndex((key, index) => key !== this.#lastKeys[index]);
    const kept = changed < 0 ? keys.length : changed;
    this.#lastKeys = keys;
    const [lowest] = drawings;
    const picture = lowest && isPlainCopy(lowest) ? lowest.item.textureId : null;
    if (kept <= (picture ? 1 : 0)) {
      this.#paintAll(drawings, frame, target);
      const ground = picture ? (keys[0] as string) : null;
      return { ground, picture, above: boxAround(drawings.slice(picture ? 1 : 0).map(boxOf)) };
    }
    const ground = keys.slice(0, kept).join();
    const groundTarget = targetOf(this.#device.gl, this.#ground.target, frame.width, frame.height);
    if (this.#ground.key !== ground) this.#paintAll(drawings.slice(0, kept), frame, groundTarget);
    this.#ground = { key: ground, target: groundTarget };
    this.#copy(groundTarget, target, 0, 0);
    for (const drawing of drawings.slice(kept)) this.#paintOne(drawing, frame, target);
    return { ground, picture: null, above: boxAround(drawings.slice(kept).map(boxOf)) };
  }

  #plan(frame: FrameDescriptor): PlannedDrawing[] {
    return planFrame(frame, (id) => this.#textures.get(id));
  }

  /** All that decides how a drawing looks. */
  #keyOf({ item }: PlannedDrawing, { width, height, clear }: FrameDescriptor): string {
    const ids = item.type === 'layer' ? [item.textureId, ...(item.mask ? [item.mask.textureId] : [])] : [];
    const versions = ids.map((id) => this.#textures.get(id).version);
    return JSON.stringify([item, versions, width, height, clear]);
  }

  #paintAll(drawings: readonly PlannedDrawing[], frame: FrameDescriptor, target: Target | null): void {
    if (!drawings[0]?.covers) this.#clear(frame, target);
    for (const drawing of drawings) this.#paintOne(drawing, frame, target);
  }

  #paintOne(drawing: PlannedDrawing, frame: FrameDescriptor, target: Target | null): void {
    if (isLayer(drawing)) this.#paintLayer(drawing, frame, target);
    else this.#paintSceneEffect(drawing, frame, target);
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
    const box = this.#boxIn(target, boxOf(drawing), frame);
    this.#device.run({
      program: `${mixer} ${outline}`,
      target,
      mixing: mixing ?? 'replace',
      exact: drawing.exact !== 0 && this.#device.hasEveryPixel(target, frame),
      within: mask?.box && this.#boxIn(target, mask.box, frame),
      textures: {
        picture: drawing.picture ? texture.prepared.make(texture, drawing.picture) : texture.target.texture,
        ...(mask && { mask: this.#maskOf(mask, drawing) }),
        ...(!mixing && { backdrop: this.#copyBelow(target, box).texture }),
      },
      uniforms: {
        ...placeOf(drawing, frame, target),
        opacity,
        inverted: Number(mask?.inverted ?? false),
        backdropOrigin: [box.x, box.y],
      },
    });
  }

  #paintSceneEffect(drawing: PlannedDrawing, frame: FrameDescriptor, target: Target | null): void {
    if (!drawing.picture) return;
    const below = this.#copyBelow(target, { x: 0, y: 0, ...this.#device.sizeOf(target) });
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

  /** A box of the frame in the target's own pixels and rows. */
  #boxIn(target: Target | null, box: Box, frame: FrameDescriptor): Box {
    if (target) return box;
    const { width, height } = this.#device.sizeOf(target);
    const across = (x: number) => (x * width) / frame.width;
    const up = (y: number) => height - (y * height) / frame.height;
    const [x, y] = [Math.floor(across(box.x)), Math.floor(up(box.y + box.height))];
    return { x, y, width: Math.ceil(across(box.x + box.width)) - x, height: Math.ceil(up(box.y)) - y };
  }

  /** Copies a box to the first corner of the copy. */
  #copyBelow(target: Target | null, { x, y, width, height }: Box): Target {
    const { gl } = this.#device;
    const size = this.#device.sizeOf(target);
    this.#below = targetOf(gl, this.#below, size.width, size.height);
    gl.activeTexture(gl.TEXTURE0);
    gl.bindTexture(gl.TEXTURE_2D, this.#below.texture);
    gl.bindFramebuffer(gl.FRAMEBUFFER, target?.framebuffer ?? null);
    gl.copyTexSubImage2D(gl.TEXTURE_2D, 0, 0, 0, x, y, width, height);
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
