import { FILL_AND_STROKE_PARAMS, renderShape } from './stroke.ts';
import type { GraphicDefinition } from './types.ts';

export const ellipseGraphicDefinition: GraphicDefinition = {
  id: 'ellipse',
  name: 'Ellipse',
  keywords: ['ellipse', 'circle', 'oval'],
  params: FILL_AND_STROKE_PARAMS,
  render: renderShape(({ width, height, inset }) => {
    const radiusX = Math.max(1, width / 2 - inset);
    const radiusY = Math.max(1, height / 2 - inset);
    const path = new Path2D();
    path.ellipse(width / 2, height / 2, radiusX, radiusY, 0, 0, 2 * Math.PI);
    path.closePath();
    return path;
  }),
};
