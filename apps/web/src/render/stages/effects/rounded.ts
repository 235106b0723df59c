import { clamp01 } from '../../../lib/numbers.ts';
import { type ClipEffect, drawPicture, scaledPixels } from './effect.ts';

export const rounded: ClipEffect = {
  makesTransparent: true,
  draw(context, picture, values) {
    const { width, height } = picture;
    context.roundRect(
      0,
      0,
      width,
      height,
      (Math.min(width, height) / 2) * clamp01(values.number('radius') / 50),
    );
    context.clip();
    drawPicture(context, picture);
    const border = scaledPixels(values.number('borderWidth'), picture);
    if (border <= 0) return;
    // The outer half of the line is clipped away.
    context.lineWidth = 2 * border;
    context.strokeStyle = values.text('borderColor');
    context.stroke();
  },
};
