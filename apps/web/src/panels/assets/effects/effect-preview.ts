/*
 * Renders effects on one shared sample picture for the library's cards. The first request starts
 * loading the picture and leaves its canvas blank; when the picture arrives it is scaled into a
 * sample surface, and the registered callbacks run so that the canvases draw again. Each drawing
 * goes either through the clip effect renderer or through the passes of the GPU renderer.
 */
import { withBasePath } from '../../../lib/base-path.ts';
import { createCanvasSurface } from '../../../lib/canvas-surface.ts';
import { isTavoClipEffect } from '../../../model/effects/clip-effects.ts';
import { effectsRegistry, resolveEffectPasses } from '../../../model/effects/registry.ts';
import { buildDefaultParamValues } from '../../../model/params/element-params.ts';
import type { ElementParams } from '../../../model/params/types.ts';
import type { CanvasSize } from '../../../model/project/types.ts';
import { gpuRenderer } from '../../../render/gpu-renderer.ts';
import { applyOneClipEffect } from '../../../render/stages/effects/clip-effects.ts';

const SIZE = { width: 160, height: 160 };

export interface EffectPreview {
  readonly effectType: string;
  /** Without any, the defaults. */
  readonly params?: ElementParams;
  /** The frame that a blur is measured for. */
  readonly uniformDimensions?: CanvasSize;
}

function applyTo(
  source: OffscreenCanvas,
  { effectType, params = {}, uniformDimensions = SIZE }: EffectPreview,
) {
  const definition = effectsRegistry.get(effectType);
  // An empty object counts as no params, so it also gets the defaults.
  const effectParams = Object.keys(params).length > 0 ? params : buildDefaultParamValues(definition.params);
  // These effects are drawn by a renderer of their own. A preview stands still, so they are shown
  // as at time zero.
  if (isTavoClipEffect({ effectType }))
    return applyOneClipEffect({ source, ...SIZE, effectType, params: effectParams, timeSeconds: 0 });
  // The passes are measured for uniformDimensions while the output stays 160 by 160. A caller can
  // so show a blur as it is worked out for a larger frame.
  const passes = resolveEffectPasses({ definition, effectParams, ...uniformDimensions });
  return gpuRenderer.applyEffect({ source, ...SIZE, passes });
}

/** Shows effects on one sample picture, which is loaded when it is first needed. */
class EffectPreviewService {
  readonly #callbacks = new Set<() => void>();
  /**
   * Set as soon as loading starts, while the sample is set only once it is done. The two are kept
   * apart so that many cards asking in the meantime share one load.
   */
  #picture: HTMLImageElement | null = null;
  #sample: OffscreenCanvas | null = null;

  /** Leaves the canvas blank until the picture is there; an effect that can't be drawn shows the plain picture. */
  renderPreview({ targetCanvas, ...preview }: EffectPreview & { targetCanvas: HTMLCanvasElement }): void {
    this.#picture ??= this.#load();
    // Assigning width and height clears a canvas even if the size is unchanged, so nothing of the
    // previous drawing remains under the new one.
    const context = Object.assign(targetCanvas, SIZE).getContext('2d');
    if (!context || !this.#sample) return;
    try {
      context.drawImage(applyTo(this.#sample, preview), 0, 0, SIZE.width, SIZE.height);
    } catch {
      // Reached when looking up, resolving or drawing the effect throws. The sample already has
      // the size of the canvas, so it needs no scaling.
      context.drawImage(this.#sample, 0, 0);
    }
  }

  onPreviewImageReady({ callback }: { callback: () => void }): () => void {
    this.#callbacks.add(callback);
    return () => this.#callbacks.delete(callback);
  }

  #load(): HTMLImageElement {
    const picture = new Image();
    picture.onload = () => {
      const { canvas, context } = createCanvasSurface(SIZE);
      context.drawImage(picture, 0, 0, SIZE.width, SIZE.height);
      // Must be set before the callbacks run, because renderPreview draws nothing while there is
      // no sample.
      this.#sample = canvas;
      for (const callback of this.#callbacks) callback();
    };
    picture.src = withBasePath('/effects/preview.jpg');
    return picture;
  }
}

/**
 * One instance for the whole app, so the picture is loaded and scaled once for all cards.
 */
export const effectPreviewService = new EffectPreviewService();
