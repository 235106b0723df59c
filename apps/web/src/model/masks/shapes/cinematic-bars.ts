import {
  BOX_CORNERS,
  DEFAULT_SHAPE_MASK_SHORT_SIDE_RATIO,
  defineBoxLikeMask,
  tracePolygon,
} from './box-like.ts';

/** The band between two bars. It starts as wide as the clip's diagonal, so that it spans the clip when turned. */
export const cinematicBarsMaskDefinition = defineBoxLikeMask({
  type: 'cinematic-bars',
  name: 'Cinematic Bars',
  trace: tracePolygon(BOX_CORNERS),
  sizeMode: 'height-only',
  minWidth: 1,
  getDefaultSize: ({ width, height }) => ({
    width: width > 0 ? Math.hypot(width, height) / width : Math.SQRT2,
    height: DEFAULT_SHAPE_MASK_SHORT_SIDE_RATIO,
  }),
});
