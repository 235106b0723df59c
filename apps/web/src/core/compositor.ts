import { blurPicture, combinedBlur, featherBlur } from './blur.ts';
import { CanvasCompositor } from './canvas-compositor.ts';
import type {
  Capture,
  Compositor,
  DrawingWatch,
  FrameTime,
  Pixels,
  Size,
  TextureUpload,
} from './compositor-types.ts';
import type { EffectPass, FrameDescriptor } from './frame.ts';
import { GpuCompositor } from './gpu/compositor.ts';

export interface ProfileEntry {
  readonly name: string;
  readonly durationMs: number;
}

let compositor: Compositor | null = null;
/** What the canvas shows and what was captured last, as text; null after anything that could have changed it. */
let shown: string | null = null;
let captured: string | null = null;
let profile: readonly ProfileEntry[] = [];
const restoredListeners = new Set<() => void>();

function forgetFrames(): void {
  shown = null;
  captured = null;
}

function onRestored(): void {
  forgetFrames();
  for (const listener of restoredListeners) listener();
}

function existing(): Compositor {
  if (!compositor) throw new Error('The compositor has not been created.');
  return compositor;
}

function create(): Compositor {
  try {
    return new GpuCompositor({ onLost: forgetFrames, onRestored });
  } catch {
    return new CanvasCompositor();
  }
}

/** Starts the GPU; fails on a machine without one, where frames are then drawn on a plain canvas. */
export async function initializeGpu(): Promise<void> {
  if (compositor instanceof GpuCompositor) return;
  const gpu = new GpuCompositor({ onLost: forgetFrames, onRestored });
  await gpu.chooseTransfer();
  compositor ??= gpu;
}

export function initCompositor(width: number, height: number): void {
  compositor ??= create();
  resizeCompositor(width, height);
}

export function resizeCompositor(width: number, height: number): void {
  existing().resize({ width, height });
  forgetFrames();
}

export const getCompositorCanvas = (): HTMLCanvasElement => existing().canvas;

/** Whether `uploadTexture` takes in a picture's bytes faster than the picture itself. */
export function prefersPictureBytes(): boolean {
  compositor ??= create();
  return compositor.prefersBytes;
}

/** Turns a film picture into what `uploadTexture` takes in fastest; null: hand over the picture itself. */
export function preparePicture(picture: VideoFrame): Promise<Pixels> | null {
  compositor ??= create();
  return compositor.prepare(picture);
}

export function uploadTexture(texture: TextureUpload): void {
  forgetFrames();
  existing().upload(texture);
}

export const releaseTexture = (id: string): void => existing().release(id);

/** Draws the frame onto the output canvas, unless that shows it already. */
export function renderFrame(frame: FrameDescriptor): void {
  const start = performance.now();
  const description = JSON.stringify(frame);
  if (description !== shown) {
    forgetFrames();
    existing().draw(frame);
    shown = description;
  }
  profile = [{ name: 'composite', durationMs: performance.now() - start }];
}

/** Whether a film picture may go to the encoder as it is, between frames that `captureFrame` drew. */
export function canPassToEncoder(picture: VideoFrame): boolean {
  compositor ??= create();
  return compositor.canPass(picture);
}

/** In pixels: no longer frame can be captured. */
export function longestFrameSide(): number {
  compositor ??= create();
  return compositor.longestSide;
}

/** Draws the frame for an encoder. */
export function captureFrame(frame: FrameDescriptor, time: FrameTime): Capture {
  const description = JSON.stringify(frame);
  const isSame = description === captured;
  forgetFrames();
  const capture = existing().capture(isSame ? null : frame, time);
  return () => {
    const picture = capture();
    captured = description;
    return picture;
  };
}

/** To be called before many frames are captured; the signal ends it. */
export function watchDrawing(signal: AbortSignal): DrawingWatch {
  compositor ??= create();
  return compositor.watch(signal);
}

export const getLastFrameProfile = (): readonly ProfileEntry[] => profile;

/** Hears when a lost GPU is back. All textures have to be uploaded again, and the canvas is empty. */
export function onGpuRestored(listener: () => void): () => void {
  restoredListeners.add(listener);
  return () => restoredListeners.delete(listener);
}

export interface ListedPass {
  readonly shader: string;
  readonly uniforms: readonly { readonly name: string; readonly value: readonly number[] }[];
}

/** Runs the passes over one picture, such as the sample of an effect's preview. */
export function applyEffectPasses({
  source,
  passes,
  ...size
}: Size & { source: CanvasImageSource; passes: readonly ListedPass[] }): OffscreenCanvas {
  const named = passes.map(
    ({ shader, uniforms }): EffectPass => ({
      shader,
      uniforms: Object.fromEntries(uniforms.map(({ name, value }) => [name, value])),
    }),
  );
  return blurPicture(source, { ...size, ...combinedBlur(named) });
}

export function applyMaskFeather({
  mask,
  feather,
  ...size
}: Size & { mask: CanvasImageSource; feather: number }): OffscreenCanvas {
  return blurPicture(mask, { ...size, ...featherBlur(feather) });
}
