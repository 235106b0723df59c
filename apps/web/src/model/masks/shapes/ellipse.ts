/*
 * Draws an ellipse that touches all four sides of its box.
 */
import { minus, type Point } from '../../../lib/points.ts';
import { pathCommand } from '../place.ts';
import { defineBoxLikeMask } from './box-like.ts';

export const ellipseMaskDefinition = defineBoxLikeMask({
  type: 'ellipse',
  name: 'Ellipse',
  previewInset: 0.5,
  trace: (at) => {
    const radii = minus(at(1, 1), at(0, 0));
    const halfTo = ({ x, y }: Point) => `A ${radii.x},${radii.y} 0 1,1 ${x},${y}`;
    // Two half arcs, since an SVG arc that ends where it starts draws nothing.
    return [pathCommand('M', at(0, -1)), halfTo(at(0, 1)), halfTo(at(0, -1)), 'Z'].join(' ');
  },
});
