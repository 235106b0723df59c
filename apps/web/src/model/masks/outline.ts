import { createCanvasSurface } from '../../lib/canvas-surface.ts';
import type { DrawingContext } from '../graphics/types.ts';
import type { BaseMaskParams } from './types.ts';

type Stroke = Pick<BaseMaskParams, 'strokeAlign' | 'strokeWidth'>;

/** How far outside the shape's edge the middle of its outline runs. */
export function getStrokeOffset({ strokeAlign, strokeWidth }: Stroke): number {
  if (strokeAlign === 'inside') return -strokeWidth / 2;
  return strokeAlign === 'outside' ? strokeWidth / 2 : 0;
}

/** Of an outline that was drawn across a shape's edge, leaves the half that is wanted. */
export function trimOutline(input: {
  ctx: DrawingContext;
  strokeAlign: Stroke['strokeAlign'];
  fillShape: (ctx: DrawingContext) => void;
}): void {
  const { ctx, strokeAlign, fillShape } = input;
  if (strokeAlign !== 'inside' && strokeAlign !== 'outside') return;
  // The shape as one picture: drawn directly, each line of a text would wipe out the outlines of the others.
  const { canvas, context } = createCanvasSurface(ctx.canvas);
  context.setTransform(ctx.getTransform());
  fillShape(context);
  ctx.save();
  ctx.resetTransform();
  ctx.globalCompositeOperation = strokeAlign === 'inside' ? 'destination-in' : 'destination-out';
  ctx.drawImage(canvas, 0, 0);
  ctx.restore();
}
