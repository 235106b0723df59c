/*
 * Keeps the textures on the GPU in step with what a frame needs, and passes frames on to be drawn.
 * The order is to set the size, prepare the textures, sync them and then render or capture; only
 * preparing is asynchronous, so the rest can run within one task. A cache by texture id records
 * what was last uploaded, and both preparing and syncing skip what it shows as held. Film pictures
 * travel as bytes if these were fetched in time, and drawings are painted on a canvas that is kept
 * for the next change.
 */
import type { FrameDescriptor } from '../../core/frame.ts';
import {
  type Capture,
  captureFrame,
  type FrameTime,
  getCompositorCanvas,
  getLastFrameProfile,
  initCompositor,
  onGpuRestored,
  type Pixels,
  preparePicture,
  releaseTexture,
  renderFrame,
  resizeCompositor,
  type Size,
  uploadTexture,
} from '../../core/index.ts';
import { isFrame, isPixels } from '../../core/pixels.ts';
import { videoCache } from '../../storage/video-cache.ts';
import { renderQueue } from '../render-queue.ts';
import { incrementCounter, isRenderPerfEnabled, recordWasmFrameProfile } from '../render-timing.ts';
import type { ExternalTexture, FrameTexture, PictureSource, RenderedTexture } from './frame-types.ts';

/**
 * What was uploaded for an id, kept for comparison. The source is compared by identity, so a
 * canvas painted anew needs another `contentKey` to be noticed.
 */
interface ExternalEntry {
  readonly kind: 'external';
  readonly source: ExternalTexture['source'];
  readonly width: number;
  readonly height: number;
  readonly contentKey?: string;
}

interface RenderedEntry {
  readonly kind: 'rendered';
  /**
   * Kept so that the next drawing of the same size can reuse it. With a box it is smaller than
   * `width` and `height`, which are those of the whole texture.
   */
  readonly canvas: OffscreenCanvas;
  readonly contentHash: string;
  readonly width: number;
  readonly height: number;
}

type ReusePart = Omit<ExternalEntry, 'kind'>;

/** Whether a picture on the GPU is still the one that is wanted. */
export const canReuseTexture = ({ previous, next }: { previous?: ReusePart; next: ReusePart }): boolean =>
  previous !== undefined &&
  previous.source === next.source &&
  previous.width === next.width &&
  previous.height === next.height &&
  previous.contentKey === next.contentKey;

/** A decoded picture never changes, whatever the time it is shown at. */
const keyOf = ({ source, width, height, contentKey }: ExternalTexture): ReusePart =>
  isFilmPicture(source) ? { source, width, height } : { source, width, height, contentKey };

const isFilmPicture = (source: object): source is VideoFrame => source instanceof VideoFrame;

function contextOf(canvas: OffscreenCanvas, failure: string): OffscreenCanvasRenderingContext2D {
  const context = canvas.getContext('2d');
  if (!context) throw new Error(failure);
  return context;
}

/** The page's one bridge to the compositor: it remembers which pictures the GPU holds and sends only what changed. */
export class WasmCompositor {
  #canvas: HTMLCanvasElement | null = null;
  #size: Size | null = null;
  /**
   * An entry is written only after its upload has returned, so a texture whose upload throws is
   * tried again at the next sync.
   */
  readonly #cache = new Map<string, ExternalEntry | RenderedEntry>();
  /** Film pictures as bytes, on their way to the GPU. */
  readonly #prepared = new WeakMap<object, Pixels>();
  /** Pictures pass through one canvas: a new one each time would take twice as long. */
  #passage: OffscreenCanvas | null = null;

  constructor() {
    onGpuRestored(() => {
      // The restored context has none of the old textures. With the entries left in place they
      // would count as held and never be sent again.
      this.#cache.clear();
      this.#passage = null;
      // Decoded pictures lay on the GPU too. Leaving the canvas tells the preview to draw its own again.
      void renderQueue.run('lost-gpu', async () => videoCache.clearAll());
    });
  }

  ensureInitialized({ width, height }: Size): void {
    if (!this.#canvas) {
      initCompositor(width, height);
      // The canvas is made once and stays the same object; later calls only resize, and only when
      // the size differs.
      this.#canvas = getCompositorCanvas();
    } else if (this.#size?.width !== width || this.#size.height !== height) resizeCompositor(width, height);
    this.#size = { width, height };
  }

  getCanvas(): HTMLCanvasElement {
    if (!this.#canvas) throw new Error('Compositor is not initialized');
    return this.#canvas;
  }

  /** Fetches the bytes of new film pictures, so that `syncTextures` need not wait for them. */
  async prepareTextures(textures: readonly FrameTexture[]): Promise<void> {
    await Promise.all(
      textures.map(async (texture) => {
        // A texture that is already held will not be uploaded, so fetching its bytes would be
        // wasted work.
        if (texture.kind !== 'external' || this.#holds(texture)) return;
        const { source } = texture;
        if (!isFilmPicture(source) || this.#prepared.has(source)) return;
        const pixels = await preparePicture(source);
        // Without bytes nothing is stored, and the upload falls back to the film picture itself.
        if (pixels) this.#prepared.set(source, pixels);
      }),
    );
  }

  /** Makes the GPU hold exactly these pictures. */
  syncTextures(textures: readonly FrameTexture[]): void {
    const wanted = new Set(textures.map(({ id }) => id));
    // Releasing comes before uploading, so old and new textures need not fit on the GPU together.
    // A Map allows deleting the current key while its keys are walked.
    for (const id of this.#cache.keys()) {
      if (wanted.has(id)) continue;
      releaseTexture(id);
      this.#cache.delete(id);
    }
    for (const texture of textures) {
      if (this.#holds(texture)) {
        incrementCounter({ name: 'textureCacheHit' });
        continue;
      }
      if (texture.kind === 'external') this.#uploadExternal(texture);
      else this.#uploadRendered(texture);
      incrementCounter({ name: 'textureUpload' });
      // Counts the whole texture even if only a box of it is painted: 1920 × 1080 adds 2,073,600.
      incrementCounter({ name: 'textureUploadPixels', by: texture.width * texture.height });
    }
  }

  render(frame: FrameDescriptor): void {
    renderFrame(frame);
    if (isRenderPerfEnabled()) recordWasmFrameProfile(getLastFrameProfile());
  }

  /** Draws the frame for an encoder. */
  capture(frame: FrameDescriptor, time: FrameTime): Capture {
    return captureFrame(frame, time);
  }

  #holds(texture: FrameTexture): boolean {
    // An id may change its kind; the entry of the other kind then doesn't match, and the upload
    // replaces it.
    const held = this.#cache.get(texture.id);
    if (texture.kind === 'external')
      return held?.kind === 'external' && canReuseTexture({ previous: held, next: keyOf(texture) });
    // The `draw` function is not compared, so a drawing that looks different must come with a
    // different hash.
    return (
      held?.kind === 'rendered' &&
      held.contentHash === texture.contentHash &&
      held.width === texture.width &&
      held.height === texture.height
    );
  }

  #uploadExternal(texture: ExternalTexture): void {
    const { id, source, width, height } = texture;
    const pixels = this.#prepared.get(source);
    // The bytes serve one upload only. A picture that comes back after its release has to be
    // prepared again.
    this.#prepared.delete(source);
    // These kinds go to the upload as they are; other sources are first painted on the passage
    // canvas.
    const isReady =
      isFilmPicture(source) || isPixels(source) || isFrame(source) || source instanceof OffscreenCanvas;
    uploadTexture({
      id,
      width,
      height,
      source: pixels ?? (isReady ? source : this.#pass({ ...texture, source })),
    });
    this.#cache.set(id, { kind: 'external', ...keyOf(texture) });
  }

  #pass({ id, source, width, height }: ExternalTexture & { source: PictureSource }): OffscreenCanvas {
    const label = `texture upload ${id}`;
    if (typeof OffscreenCanvas === 'undefined') throw new Error(`OffscreenCanvas is required for ${label}`);
    const known = this.#passage;
    // One canvas serves pictures of equal size in turn, so each must be uploaded before the next
    // one passes.
    const canvas =
      known?.width === width && known.height === height ? known : new OffscreenCanvas(width, height);
    this.#passage = canvas;
    const context = contextOf(canvas, `Failed to get 2d context for ${label}`);
    // Without this the picture before would show through the transparent parts of the new one.
    context.clearRect(0, 0, width, height);
    context.drawImage(source, 0, 0, width, height);
    return canvas;
  }

  #uploadRendered({ id, contentHash, width, height, box, draw }: RenderedTexture): void {
    if (typeof OffscreenCanvas === 'undefined')
      throw new Error('OffscreenCanvas is not supported in this environment');
    // With a box only the painted part gets a canvas: 760 × 150 is 114,000 pixels, where a full HD
    // frame has 2,073,600.
    const size = box ?? { width, height };
    const held = this.#cache.get(id);
    const canvas =
      held?.kind === 'rendered' && held.canvas.width === size.width && held.canvas.height === size.height
        ? held.canvas
        : new OffscreenCanvas(size.width, size.height);
    const context = contextOf(canvas, `Failed to get 2d context for texture ${id}`);
    // Clears the pixels and also the state, above all the shift set below, which would otherwise
    // add up on a reused canvas.
    context.reset();
    // Lets `draw` use the coordinates of the whole texture: with a box at 590, 790, a text at 600,
    // 900 lands at 10, 110 on the canvas.
    if (box) context.translate(-box.x, -box.y);
    draw(context);
    uploadTexture({ id, source: canvas, width, height, box });
    this.#cache.set(id, { kind: 'rendered', canvas, contentHash, width, height });
  }
}

export const wasmCompositor = new WasmCompositor();
