import { type ClipEffect, drawPicture, scaledPixels } from './effect.ts';

const RING_WIDTH = 3;

export const magnify: ClipEffect = {
  draw(context, picture, values) {
    const { width, height } = picture;
    const [x, y] = [values.share('centerX') * width, values.share('centerY') * height];
    const zoom = Math.max(1, values.number('zoom') / 100);
    drawPicture(context, picture);
    context.arc(x, y, Math.max(1, (Math.min(width, height) * values.share('size')) / 2), 0, 2 * Math.PI);
    context.save();
    context.clip();
    context.transform(zoom, 0, 0, zoom, x * (1 - zoom), y * (1 - zoom));
    drawPicture(context, picture);
    context.restore();
    context.lineWidth = Math.max(1, scaledPixels(RING_WIDTH, picture));
    context.strokeStyle = 'rgba(255,255,255,0.8)';
    context.stroke();
  },
};
