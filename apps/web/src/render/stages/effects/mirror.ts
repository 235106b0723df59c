import { type ClipEffect, drawPicture } from './effect.ts';

/** The named side stays; its mirror image is laid over the other. */
export const mirror: ClipEffect = {
  draw(context, picture, values) {
    const { width, height } = picture;
    const side = values.text('side');
    const isUpright = side !== 'top' && side !== 'bottom';
    const length = isUpright ? width : height;
    const axis = values.share('center') * length;
    const [start, size] = side === 'right' || side === 'bottom' ? [0, axis] : [axis, length - axis];
    drawPicture(context, picture);
    if (isUpright) context.rect(start, 0, size, height);
    else context.rect(0, start, width, size);
    context.clip();
    if (isUpright) context.transform(-1, 0, 0, 1, 2 * axis, 0);
    else context.transform(1, 0, 0, -1, 0, 2 * axis);
    drawPicture(context, picture);
  },
};
