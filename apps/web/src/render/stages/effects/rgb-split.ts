import { createWorkSurface } from '../crop.ts';
import { type ClipEffect, drawPicture, scaledPixels } from './effect.ts';

/** Each channel, and which way it moves. */
const CHANNELS = [
  ['#f00', 1],
  ['#0f0', 0],
  ['#00f', -1],
] as const;

export const rgbSplit: ClipEffect = {
  addsLight: true,
  isIdle: (values) => values.number('amount') <= 0,
  draw(context, picture, values) {
    const distance = scaledPixels(values.number('amount'), picture);
    const angle = (values.number('angle') * Math.PI) / 180;
    context.globalCompositeOperation = 'lighter';
    for (const [color, way] of CHANNELS) {
      const channel = createWorkSurface(picture);
      channel.context.fillRect(0, 0, picture.width, picture.height);
      drawPicture(channel.context, picture);
      channel.context.globalCompositeOperation = 'multiply';
      channel.context.fillStyle = color;
      channel.context.fillRect(0, 0, picture.width, picture.height);
      context.drawImage(channel.canvas, way * distance * Math.cos(angle), way * distance * Math.sin(angle));
    }
  },
};
