/*
 * Traces the box itself, so the preview needs no extra path.
 */
import { BOX_CORNERS, defineBoxLikeMask, tracePolygon } from './box-like.ts';

export const rectangleMaskDefinition = defineBoxLikeMask({
  type: 'rectangle',
  name: 'Rectangle',
  trace: tracePolygon(BOX_CORNERS),
  isItsBox: true,
});
