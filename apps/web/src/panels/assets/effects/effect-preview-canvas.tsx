/*
 * Draws an effect's preview into a canvas on mount, when its inputs change and when the sample
 * picture has loaded.
 */
import { useEffect, useRef } from 'react';
import { type EffectPreview, effectPreviewService } from './effect-preview.ts';

/** Fills its box with the sample picture under an effect. */
export function EffectPreviewCanvas({ effectType, params, uniformDimensions }: EffectPreview) {
  const canvas = useRef<HTMLCanvasElement>(null);
  // Objects are compared by identity, so a caller that builds params anew on each render makes
  // this draw and subscribe again each time.
  useEffect(() => {
    const callback = () => {
      const targetCanvas = canvas.current;
      if (targetCanvas)
        effectPreviewService.renderPreview({ effectType, params, uniformDimensions, targetCanvas });
    };
    // Needed besides subscribing: listeners aren't called for a picture that has already loaded,
    // and this first call is also what starts loading it.
    callback();
    return effectPreviewService.onPreviewImageReady({ callback });
  }, [effectType, params, uniformDimensions]);
  return <canvas ref={canvas} className="block size-full rounded-md border" />;
}
