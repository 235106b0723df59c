/*
 * Traces a rhombus through the middles of the box's four sides.
 */
import { defineBoxLikeMask, tracePolygon } from './box-like.ts';

export const diamondMaskDefinition = defineBoxLikeMask({
  type: 'diamond',
  name: 'Diamond',
  trace: tracePolygon([
    [0, -1],
    [1, 0],
    [0, 1],
    [-1, 0],
  ]),
});
