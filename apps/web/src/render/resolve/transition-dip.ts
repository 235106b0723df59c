import { toDrawable } from '../../core/pixels.ts';
import { createCanvasSurface } from '../../lib/canvas-surface.ts';
import type { TransitionDip } from '../../model/transitions/types.ts';
import type { ClipPicture } from '../picture.ts';

/** Lays a colour over a picture; what is transparent stays so. */
export function drawTransitionDip(picture: ClipPicture, dip: TransitionDip | undefined): ClipPicture {
  const { source, width, height, original } = picture;
  if (!dip || dip.amount <= 0) return picture;
  const { canvas, context } = createCanvasSurface({ width, height });
  context.drawImage(toDrawable(source), 0, 0, width, height);
  context.globalCompositeOperation = 'source-atop';
  context.globalAlpha = Math.min(1, dip.amount);
  context.fillStyle = dip.color;
  context.fillRect(0, 0, width, height);
  return { source: canvas, width, height, original };
}
