import { CORNER_RADIUS_PARAM, FILL_AND_STROKE_PARAMS, readBounded, renderShape } from './stroke.ts';
import type { GraphicDefinition } from './types.ts';

export const rectangleGraphicDefinition: GraphicDefinition = {
  id: 'rectangle',
  name: 'Rectangle',
  keywords: ['rectangle', 'square', 'box'],
  params: [...FILL_AND_STROKE_PARAMS, CORNER_RADIUS_PARAM],
  render: renderShape(({ params, width, height, inset }) => {
    const boxWidth = Math.max(1, width - 2 * inset);
    const boxHeight = Math.max(1, height - 2 * inset);
    const roundness = readBounded(params, CORNER_RADIUS_PARAM) / 50;
    const path = new Path2D();
    path.roundRect(inset, inset, boxWidth, boxHeight, (Math.min(boxWidth, boxHeight) / 2) * roundness);
    return path;
  }),
};
