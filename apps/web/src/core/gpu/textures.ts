/*
 * Keeps one GPU texture per text id and puts new pictures into it. An upload limits the size to
 * what the device can hold, reuses or replaces the target, sends the picture as bytes or as a
 * drawable, and records facts about it for later drawing. Opaque bytes that went up unscaled are
 * kept beside the texture until `takeBytes` hands them on, or the next upload or `release` gives
 * them back to the spare buffers.
 */
import { createCanvasSurface } from '../../lib/canvas-surface.ts';
import type { Box, Pixels, Size, TextureUpload } from '../compositor-types.ts';
import { isOpaque } from '../film-frame.ts';
import { type TextureFacts, WHOLE } from '../frame-plan.ts';
import { giveBack, isFrame, isPixels, takeBuffer, toDrawable } from '../pixels.ts';
import type { GpuDevice } from './device.ts';
import { PreparedPicture } from './picture.ts';
import { deleteTarget, type Target, targetOf } from './targets.ts';

export interface Texture extends TextureFacts {
  readonly target: Target;
  readonly prepared: PreparedPicture;
  /** Tells apart what the texture has held. */
  readonly version: number;
  /** What a film picture was uploaded from, until someone takes it. */
  bytes: Pixels | null;
}

/**
 * Turns a box in pixels into fractions of the whole picture: x 480 and width 960 in a picture 1920
 * wide give left 0.25 and right 0.75.
 */
const partOf = (box: Box, { width, height }: Size): TextureFacts['part'] => ({
  left: box.x / width,
  top: box.y / height,
  right: (box.x + box.width) / width,
  bottom: (box.y + box.height) / height,
});

function inSize(source: OffscreenCanvas | VideoFrame, size: Size): OffscreenCanvas | VideoFrame {
  const [width, height] =
    source instanceof VideoFrame
      ? [source.displayWidth, source.displayHeight]
      : [source.width, source.height];
  if (width === size.width && height === size.height) return source;
  const { canvas, context } = createCanvasSurface(size);
  context.drawImage(source, 0, 0, size.width, size.height);
  return canvas;
}

/**
 * Lent bytes belong to someone else and must not enter the spare buffers, where the next picture
 * would overwrite them.
 */
function dropBytes({ bytes }: Texture): void {
  if (bytes && !bytes.isLent) giveBack(bytes);
}

/** The pictures that the GPU holds, by their text ids. */
export class TextureStore {
  readonly #device: GpuDevice;
  readonly #textures = new Map<string, Texture>();
  #uploads = 0;

  constructor(device: GpuDevice) {
    this.#device = device;
  }

  get(id: string): Texture {
    const texture = this.#textures.get(id);
    if (!texture) throw new Error(`The texture "${id}" was never uploaded.`);
    return texture;
  }

  /** Other frames are left for the caller to paint. */
  upload({ id, source, width, height, box }: TextureUpload): void {
    const { gl } = this.#device;
    const size = this.#withinLimit(isPixels(source) ? source : (box ?? { width, height }));
    // Bytes can go up directly only when the size limit left them alone; otherwise they are scaled
    // through a canvas like other pictures.
    const isBytes = isPixels(source) && source.width === size.width && source.height === size.height;
    const bytes = isBytes && !source.hasAlpha ? source : null;
    const old = this.#textures.get(id);
    const target = targetOf(gl, old?.target ?? null, size.width, size.height);
    gl.activeTexture(gl.TEXTURE0);
    gl.bindTexture(gl.TEXTURE_2D, target.texture);
    // This setting outlasts the call, so each upload sets it anew. Opaque bytes have nothing to
    // multiply.
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, !bytes);
    const place = [gl.TEXTURE_2D, 0, 0, 0, size.width, size.height, gl.RGBA, gl.UNSIGNED_BYTE] as const;
    if (isBytes) gl.texSubImage2D(...place, source.data);
    else if (!isFrame(source)) gl.texSubImage2D(...place, inSize(toDrawable(source), size));
    if (old) dropBytes(old);
    this.#textures.set(id, {
      target,
      width: size.width,
      height: size.height,
      prepared: old?.prepared ?? new PreparedPicture(this.#device),
      version: ++this.#uploads,
      bytes,
      part: box ? partOf(box, { width, height }) : WHOLE,
      opaque: bytes !== null || isFrame(source) || (source instanceof VideoFrame && isOpaque(source)),
    });
  }

  /** The bytes of a film picture of exactly this size, for the caller to keep. */
  takeBytes(id: string, { width, height }: Size): Pixels | null {
    const texture = this.get(id);
    const { bytes } = texture;
    // Also covers a texture that holds no bytes, since undefined differs from the width.
    if (bytes?.width !== width || bytes.height !== height) return null;
    texture.bytes = null;
    // Bytes of the store's own change hands, and the null above keeps them from being given back
    // later. Lent ones are copied, as the caller may keep the result.
    if (!bytes.isLent) return bytes;
    const data = takeBuffer(bytes.data.length);
    data.set(bytes.data);
    return { data, width, height };
  }

  release(id: string): void {
    const texture = this.#textures.get(id);
    if (!texture) return;
    dropBytes(texture);
    texture.prepared.delete();
    deleteTarget(this.#device.gl, texture.target);
    this.#textures.delete(id);
  }

  #withinLimit({ width, height }: Size): Size {
    // Shrinks both sides by one factor and never enlarges. With a limit of 4096, a picture of
    // 16384 by 1 gets the scale 0.25; its height would round to 0 and is raised to 1.
    const scale = Math.min(1, this.#device.largestTexture / Math.max(width, height));
    return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
  }
}
