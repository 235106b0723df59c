import type { FrameDescriptor } from '../core/frame.ts';
import { type Capture, canPassToEncoder, type FrameTime } from '../core/index.ts';
import type { FrameRate, MediaTime } from '../model/time/types.ts';
import { wasmCompositor } from './frame/compositor.ts';
import { buildFrameDescriptor } from './frame/frame-descriptor.ts';
import type { FrameTexture } from './frame/frame-types.ts';
import { measureSpanAsync, measureSpanSync, onRenderPerfFrameComplete } from './render-timing.ts';
import { resolveRenderTree } from './resolve/resolve.ts';
import type { BaseNode } from './scene/nodes.ts';

interface Moment {
  readonly node: BaseNode;
  readonly time: MediaTime;
  /** Speed counts for more than the last detail. */
  readonly isDraft?: boolean;
}

interface DescribedFrame {
  readonly frame: FrameDescriptor;
  readonly textures: readonly FrameTexture[];
}

/** The film picture that fills the frame exactly as it is, if that is all there is to see. */
function untouchedPicture({ frame, textures }: DescribedFrame): VideoFrame | null {
  const { width, height } = frame;
  const top = frame.items.at(-1);
  if (top?.type !== 'layer' || top.mask || top.effectPassGroups.length > 0) return null;
  if (top.opacity < 1 || top.blendMode !== 'normal') return null;
  const { transform } = top;
  const isInPlace =
    transform.centerX === width / 2 &&
    transform.centerY === height / 2 &&
    transform.width === width &&
    transform.height === height &&
    transform.rotationDegrees === 0 &&
    !transform.flipX &&
    !transform.flipY;
  const source = textures.find(({ id }) => id === top.textureId);
  if (!isInPlace || source?.kind !== 'external' || !(source.source instanceof VideoFrame)) return null;
  const isWhole = source.width === width && source.height === height;
  return isWhole && canPassToEncoder(source.source) ? source.source : null;
}

/** Draws a render tree at a time. All renderers of the page share one compositor and its canvas. */
export class CanvasRenderer {
  width: number;
  height: number;
  readonly fps: FrameRate;

  constructor({ width, height, fps }: { width: number; height: number; fps: FrameRate }) {
    this.width = width;
    this.height = height;
    this.fps = fps;
  }

  getOutputCanvas(): HTMLCanvasElement {
    wasmCompositor.ensureInitialized(this);
    return wasmCompositor.getCanvas();
  }

  setSize({ width, height }: { width: number; height: number }): void {
    this.width = width;
    this.height = height;
  }

  /** The frame is on the output canvas when this resolves, and stays there until the next render. */
  async render(moment: Moment): Promise<void> {
    const { frame, textures } = await this.#describe(moment);
    await wasmCompositor.prepareTextures(textures);
    this.#sync(textures);
    measureSpanSync({ name: 'renderFrame', fn: () => wasmCompositor.render(frame) });
  }

  async renderToCanvas({
    targetCanvas,
    ...moment
  }: Moment & { targetCanvas: HTMLCanvasElement | OffscreenCanvas }): Promise<void> {
    await this.render(moment);
    const context = targetCanvas.getContext('2d') as CanvasRenderingContext2D | null;
    if (!context) throw new Error('Failed to get target canvas context');
    const { width, height } = targetCanvas;
    const output = wasmCompositor.getCanvas();
    measureSpanSync({ name: 'drawImage', fn: () => context.drawImage(output, 0, 0, width, height) });
    onRenderPerfFrameComplete();
  }

  /**
   * A frame for an encoder. All that takes waiting is done when this resolves; what it gives then draws the frame
   * within one task. While the GPU is at it, an export can prepare the next frame.
   */
  async prepareCapture(moment: Moment): Promise<(time: FrameTime) => Capture> {
    const described = await this.#describe(moment);
    const untouched = untouchedPicture(described);
    if (untouched) return (time) => () => new VideoFrame(untouched, { ...time });
    const { frame, textures } = described;
    await wasmCompositor.prepareTextures(textures);
    return (time) => {
      this.#sync(textures);
      return measureSpanSync({ name: 'renderFrame', fn: () => wasmCompositor.capture(frame, time) });
    };
  }

  async #describe(moment: Moment): Promise<DescribedFrame> {
    const { node } = moment;
    const renderer = { width: this.width, height: this.height };
    await measureSpanAsync({ name: 'resolve', fn: () => resolveRenderTree({ ...moment, renderer }) });
    return measureSpanSync({ name: 'buildFrame', fn: () => buildFrameDescriptor({ node, renderer }) });
  }

  #sync(textures: readonly FrameTexture[]): void {
    wasmCompositor.ensureInitialized(this);
    measureSpanSync({ name: 'syncTextures', fn: () => wasmCompositor.syncTextures(textures) });
  }
}
