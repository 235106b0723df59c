import { type ClipEffect, drawPicture } from './effect.ts';

/** Decimal fractions are not exact: without it, 0.3 s would lie just before the fourth period of 0.1 s. */
const DUST = 1e-9;

export const strobe: ClipEffect = {
  isIdle(values, timeSeconds) {
    const period = values.number('period');
    // Before the clip's start, where a transition shows it already, it goes on in the same steps.
    const sinceFlash = (((timeSeconds + DUST) % period) + period) % period;
    const isLit = period > 0 && sinceFlash < values.number('duration');
    return !isLit || values.share('blend') === 0;
  },
  draw(context, picture, values) {
    drawPicture(context, picture);
    context.globalCompositeOperation = 'source-atop';
    context.globalAlpha = values.share('blend');
    context.fillStyle = values.text('color');
    context.fillRect(0, 0, picture.width, picture.height);
  },
};
