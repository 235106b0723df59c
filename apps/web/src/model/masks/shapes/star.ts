/*
 * Traces a five-pointed star: ten corners 36 degrees apart, clockwise from the top, alternately at
 * radius 1 and 0.45.
 */
import { turn } from '../../../lib/points.ts';
import { defineBoxLikeMask, tracePolygon } from './box-like.ts';

const CORNERS = 10;
const INNER_RADIUS = 0.45;

export const starMaskDefinition = defineBoxLikeMask({
  type: 'star',
  name: 'Star',
  trace: tracePolygon(
    Array.from({ length: CORNERS }, (_, index) => {
      const { x, y } = turn(0, index % 2 ? -INNER_RADIUS : -1, (360 * index) / CORNERS);
      return [x, y];
    }),
  ),
});
