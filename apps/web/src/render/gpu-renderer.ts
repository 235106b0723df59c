import { applyEffectPasses, applyMaskFeather, type EffectPass, initializeGpu } from '../core/index.ts';

let started: Promise<void> | null = null;
let available = false;

/** The page's way to the GPU for single pictures. Without a GPU they come back as they are. */
export const gpuRenderer = {
  /** Starts the GPU once; the promise never fails. */
  initializeGpuRenderer(): Promise<void> {
    started ??= initializeGpu().then(
      () => {
        available = true;
      },
      (error) => console.warn('Frames are drawn without a GPU:', error),
    );
    return started;
  },

  isGpuAvailable: (): boolean => available,

  applyEffect<Source extends CanvasImageSource>({
    source,
    width,
    height,
    passes,
  }: {
    source: Source;
    width: number;
    height: number;
    passes: readonly EffectPass[];
  }): Source | OffscreenCanvas {
    if (!available || passes.length === 0) return source;
    const listed = passes.map(({ shader, uniforms }) => ({
      shader,
      uniforms: Object.entries(uniforms).map(([name, value]) => ({
        name,
        value: typeof value === 'number' ? [value] : value,
      })),
    }));
    return applyEffectPasses({ source, width, height, passes: listed });
  },

  applyMaskFeather<Mask extends CanvasImageSource>({
    maskCanvas,
    width,
    height,
    feather,
  }: {
    maskCanvas: Mask;
    width: number;
    height: number;
    feather: number;
  }): Mask | OffscreenCanvas {
    return available ? applyMaskFeather({ mask: maskCanvas, width, height, feather }) : maskCanvas;
  },
};
