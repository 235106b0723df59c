import type { ParamDefinition } from '../params/types.ts';
import { pointsAround, polygonPath } from './polygon.ts';
import { FILL_AND_STROKE_PARAMS, readBounded, renderShape } from './stroke.ts';
import type { GraphicDefinition } from './types.ts';

const POINTS_PARAM: ParamDefinition = {
  key: 'points',
  label: '꼭짓점',
  type: 'number',
  default: 5,
  min: 3,
  max: 12,
  step: 1,
};
/** How far out the inner points lie, as a share of the outer radius: more is fuller. */
const DEPTH_PARAM: ParamDefinition = {
  key: 'depth',
  label: '깊이',
  type: 'number',
  default: 45,
  min: 1,
  max: 99,
  step: 1,
};

export const starGraphicDefinition: GraphicDefinition = {
  id: 'star',
  name: 'Star',
  keywords: ['star', 'sparkle', 'burst'],
  params: [...FILL_AND_STROKE_PARAMS, POINTS_PARAM, DEPTH_PARAM],
  render: renderShape(({ params, width, height, inset }) => {
    const outer = Math.max(1, Math.min(width, height) / 2 - inset);
    const inner = (outer * readBounded(params, DEPTH_PARAM)) / 100;
    const count = 2 * Math.round(readBounded(params, POINTS_PARAM));
    const radius = (index: number) => (index % 2 === 0 ? outer : inner);
    return polygonPath(pointsAround({ count, width, height, radius }));
  }),
};
