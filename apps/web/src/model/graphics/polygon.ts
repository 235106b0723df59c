import type { Point } from '../../lib/points.ts';
import type { ParamDefinition } from '../params/types.ts';
import { CORNER_RADIUS_PARAM, FILL_AND_STROKE_PARAMS, readBounded, renderShape } from './stroke.ts';
import type { GraphicDefinition } from './types.ts';

const SIDES_PARAM: ParamDefinition = {
  key: 'sides',
  label: '변 수',
  type: 'number',
  default: 5,
  min: 3,
  max: 12,
  step: 1,
};

/** Points around a centre, clockwise; the first is straight up. */
export function pointsAround(input: {
  count: number;
  width: number;
  height: number;
  radius: (index: number) => number;
}): Point[] {
  const { count, width, height, radius } = input;
  return Array.from({ length: count }, (_, index) => {
    const angle = (index * 2 * Math.PI) / count - Math.PI / 2;
    const distance = radius(index);
    return { x: width / 2 + distance * Math.cos(angle), y: height / 2 + distance * Math.sin(angle) };
  });
}

export function polygonPath(points: readonly Point[]): Path2D {
  const path = new Path2D();
  for (const { x, y } of points) path.lineTo(x, y);
  path.closePath();
  return path;
}

function unitVector(from: Point, to: Point): Point & { length: number } {
  const length = Math.hypot(to.x - from.x, to.y - from.y);
  return { x: (to.x - from.x) / (length || 1), y: (to.y - from.y) / (length || 1), length };
}

/** No corner takes more than half of its shorter edge. */
function roundedPolygonPath(points: readonly Point[], radius: number): Path2D {
  const path = new Path2D();
  points.forEach((corner, index) => {
    const toPrevious = unitVector(corner, points.at(index - 1) ?? corner);
    const toNext = unitVector(corner, points[(index + 1) % points.length] ?? corner);
    const cosine = toPrevious.x * toNext.x + toPrevious.y * toNext.y;
    const angle = Math.acos(Math.min(1, Math.max(-1, cosine)));
    const room = Math.min(toPrevious.length, toNext.length) / 2;
    const distance = Math.min(radius / Math.tan(angle / 2), room);
    path.lineTo(corner.x + toPrevious.x * distance, corner.y + toPrevious.y * distance);
    const end = { x: corner.x + toNext.x * distance, y: corner.y + toNext.y * distance };
    path.arcTo(corner.x, corner.y, end.x, end.y, Math.min(radius, room));
  });
  path.closePath();
  return path;
}

export const polygonGraphicDefinition: GraphicDefinition = {
  id: 'polygon',
  name: 'Polygon',
  keywords: ['polygon', 'triangle', 'pentagon', 'hexagon', 'diamond'],
  params: [...FILL_AND_STROKE_PARAMS, SIDES_PARAM, CORNER_RADIUS_PARAM],
  render: renderShape(({ params, width, height, inset }) => {
    const sides = Math.round(readBounded(params, SIDES_PARAM));
    const outer = Math.max(1, Math.min(width, height) / 2 - inset);
    const points = pointsAround({ count: sides, width, height, radius: () => outer });
    const halfSide = outer * Math.sin(Math.PI / sides);
    const cornerRadius = (halfSide * readBounded(params, CORNER_RADIUS_PARAM)) / 50;
    return cornerRadius > 0 ? roundedPolygonPath(points, cornerRadius) : polygonPath(points);
  }),
};
