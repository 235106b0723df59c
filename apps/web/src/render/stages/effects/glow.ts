import { editPixels, loops } from '../../../core/pixel-block.ts';
import type { Picture } from '../../picture.ts';
import { createWorkSurface, cropSource, getCropBox } from '../crop.ts';
import { type ClipEffect, drawPicture, type EffectValues, scaledPixels } from './effect.ts';

/** The shorter side of the copy on which the light is spread. */
const WORKING_SIZE = 480;

function spreadHighlights(picture: Picture, values: EffectValues): OffscreenCanvas {
  const scale = Math.min(1, WORKING_SIZE / Math.min(picture.width, picture.height));
  const size = { width: Math.round(picture.width * scale), height: Math.round(picture.height * scale) };
  const small = cropSource({ picture, box: getCropBox(picture), size });
  const image = small.context.getImageData(0, 0, size.width, size.height);
  const threshold = values.share('threshold');
  editPixels(image.data, (block) => block.recolor(() => loops.keepHighlights(threshold)));
  small.context.putImageData(image, 0, 0);
  const { canvas, context } = createWorkSurface(size);
  context.filter = `blur(${Math.max(0.5, scaledPixels(values.number('radius'), picture) * scale)}px)`;
  context.drawImage(small.canvas, 0, 0);
  return canvas;
}

export const glow: ClipEffect = {
  addsLight: true,
  isIdle: (values) => values.number('intensity') <= 0 || values.share('threshold') === 1,
  draw(context, picture, values) {
    const light = { ...picture, source: spreadHighlights(picture, values) };
    drawPicture(context, picture);
    context.globalCompositeOperation = 'lighter';
    // One draw adds the light once at most.
    for (let weight = Math.min(2, values.number('intensity') / 100); weight > 0; weight--) {
      context.globalAlpha = Math.min(1, weight);
      drawPicture(context, light);
    }
  },
};
