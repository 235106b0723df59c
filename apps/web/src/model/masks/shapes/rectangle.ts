import { defineBoxLikeMask, tracePolygon } from './box-like.ts';

export const traceRectangle = tracePolygon([
  [-1, -1],
  [1, -1],
  [1, 1],
  [-1, 1],
]);

export const rectangleMaskDefinition = defineBoxLikeMask({
  type: 'rectangle',
  name: 'Rectangle',
  trace: traceRectangle,
  isItsBox: true,
});
