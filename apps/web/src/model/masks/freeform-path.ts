/** The path of a drawn mask: cubic curves from anchor to anchor. */
import { clamp } from '../../lib/numbers.ts';
import { between, distanceBetween, getExtent, minus, type Point, turn } from '../../lib/points.ts';
import { fractionOf, getMaskCenter, pathCommand, placeInMask, setMaskLocalCenter } from './place.ts';
import type { FreeformPathPoint, MaskBounds, MaskPlace, Size } from './types.ts';

type Points = readonly FreeformPathPoint[];

/** Where the points of a path lie on the canvas. */
interface PathFrame extends MaskPlace {
  readonly scale: number;
  readonly bounds: MaskBounds;
}

export interface PlacedPath extends PathFrame {
  readonly points: Points;
  readonly closed: boolean;
}

export const MIN_CLOSED_POINTS = 3;

const COORDINATES = ['x', 'y', 'inX', 'inY', 'outX', 'outY'] as const;

export const isFreeformPath = (value: unknown): value is Points =>
  Array.isArray(value) &&
  value.every(
    (point) => typeof point?.id === 'string' && COORDINATES.every((key) => Number.isFinite(point[key])),
  );

const inControlOf = ({ x, y, inX, inY }: FreeformPathPoint): Point => ({ x: x + inX, y: y + inY });
const outControlOf = ({ x, y, outX, outY }: FreeformPathPoint): Point => ({ x: x + outX, y: y + outY });
const withControls = (points: Points) =>
  points.flatMap((point) => [point, inControlOf(point), outControlOf(point)]);

export function freeformLocalPointToCanvas(frame: PathFrame, { x, y }: Point): Point {
  const { bounds, scale } = frame;
  return placeInMask(frame, bounds, x * bounds.width * scale, y * bounds.height * scale);
}

export function freeformCanvasPointToLocal({ point, ...frame }: PathFrame & { point: Point }): Point {
  const { bounds, scale, rotation } = frame;
  const offset = minus(point, getMaskCenter(frame, bounds));
  const { x, y } = turn(offset.x, offset.y, -rotation);
  return { x: fractionOf(x, bounds.width * scale), y: fractionOf(y, bounds.height * scale) };
}

/** All anchors and control points on the canvas: no curve leaves the space between them. */
export const listFreeformHull = (path: PathFrame & { points: Points }): Point[] =>
  withControls(path.points).map((point) => freeformLocalPointToCanvas(path, point));

/** What anchors and control points take up in canvas pixels, upright and at scale 1; null without points. */
export function getFreeformLocalBounds({ points, bounds }: { points: Points; bounds: Size }): Size | null {
  if (points.length === 0) return null;
  const { min, max } = getExtent(withControls(points));
  return {
    width: Math.max(1, (max.x - min.x) * bounds.width),
    height: Math.max(1, (max.y - min.y) * bounds.height),
  };
}

/** The same path on the canvas, with the mask's centre in its middle. */
export function recenterFreeformPath(path: PathFrame & { points: Points }) {
  const { points, bounds, centerX, centerY } = path;
  if (points.length === 0) return { centerX, centerY, points };
  const { min, max } = getExtent(listFreeformHull(path));
  const middle = between(min, max, 0.5);
  const shift = freeformCanvasPointToLocal({ ...path, point: middle });
  return {
    ...setMaskLocalCenter({ center: minus(middle, { x: bounds.cx, y: bounds.cy }), bounds }),
    points: points.map((point) => ({ ...point, ...minus(point, shift) })),
  };
}

/** From an anchor over its control point and that of the next anchor to that anchor. */
type Curve = readonly [Point, Point, Point, Point];

function getFreeformSegmentCount({ points, closed }: Pick<PlacedPath, 'points' | 'closed'>): number {
  if (points.length < 2) return 0;
  return closed ? points.length : points.length - 1;
}

function findSegment(path: Pick<PlacedPath, 'points' | 'closed'>, index: number) {
  const { points } = path;
  const [start, end] = [points[index], points[(index + 1) % points.length]];
  if (!start || !end || index >= getFreeformSegmentCount(path)) return null;
  const curve: Curve = [start, outControlOf(start), inControlOf(end), end];
  return { start, end, curve };
}

function findCanvasCurve(path: PlacedPath, index: number): Curve | null {
  const curve = findSegment(path, index)?.curve;
  const at = (point: Point) => freeformLocalPointToCanvas(path, point);
  return curve ? [at(curve[0]), at(curve[1]), at(curve[2]), at(curve[3])] : null;
}

/** Each segment as the two commands of an SVG path that draw it on the canvas. */
export const getFreeformCanvasSegments = (path: PlacedPath): { move: string; curve: string }[] =>
  path.points.flatMap((_point, index) => {
    const [start, ...rest] = findCanvasCurve(path, index) ?? [];
    return start ? [{ move: pathCommand('M', start), curve: pathCommand('C', ...rest) }] : [];
  });

export function buildFreeformSvgPath(path: PlacedPath, segments = getFreeformCanvasSegments(path)): string {
  const [first] = path.points;
  if (!first) return '';
  return [
    pathCommand('M', freeformLocalPointToCanvas(path, first)),
    ...segments.map(({ curve }) => curve),
    ...(path.closed && segments.length > 0 ? ['Z'] : []),
  ].join(' ');
}

/** The two curves that a curve falls into at `t`: both end in `middle`. */
function splitCurve([p0, p1, p2, p3]: Curve, t: number) {
  const [startOut, bridge, endIn] = [between(p0, p1, t), between(p1, p2, t), between(p2, p3, t)];
  const [middleIn, middleOut] = [between(startOut, bridge, t), between(bridge, endIn, t)];
  return { startOut, middleIn, middle: between(middleIn, middleOut, t), middleOut, endIn };
}

/** A new point never falls on an anchor. */
const offAnchors = (t: number) => clamp({ value: t, min: 0.001, max: 0.999 });

const SAMPLES = 24;
const REFINEMENTS = 8;

export function findClosestPointOnFreeformSegment(
  input: PlacedPath & { segmentIndex: number; canvasPoint: Point },
): { t: number; point: Point } | null {
  const curve = findCanvasCurve(input, input.segmentIndex);
  if (!curve) return null;
  const distanceAt = (t: number) => distanceBetween(splitCurve(curve, t).middle, input.canvasPoint);
  const closer = (best: number, t: number) =>
    t >= 0 && t <= 1 && distanceAt(t) < distanceAt(best) ? t : best;
  let best = 0;
  for (let sample = 1; sample <= SAMPLES; sample++) best = closer(best, sample / SAMPLES);
  for (let pass = 0; pass < REFINEMENTS; pass++) {
    const step = 1 / SAMPLES / 2 ** pass;
    best = [best - step, best + step].reduce(closer, best);
  }
  const t = offAnchors(best);
  return { t, point: splitCurve(curve, t).middle };
}

/** One more anchor on a segment, whose shape stays; on the closing one it becomes the first. */
export function insertPointIntoFreeformSegment(
  input: Pick<PlacedPath, 'points' | 'closed'> & { segmentIndex: number; pointId: string; t: number },
): Points {
  const { points, segmentIndex, pointId, t } = input;
  const segment = findSegment(input, segmentIndex);
  if (!segment) return points;
  const { start, end, curve } = segment;
  const { startOut, middleIn, middle, middleOut, endIn } = splitCurve(curve, offAnchors(t));
  const arriving = (anchor: Point, control: Point) => ({
    inX: control.x - anchor.x,
    inY: control.y - anchor.y,
  });
  const leaving = (anchor: Point, control: Point) => ({
    outX: control.x - anchor.x,
    outY: control.y - anchor.y,
  });
  const endIndex = (segmentIndex + 1) % points.length;
  return points
    .with(segmentIndex, { ...start, ...leaving(start, startOut) })
    .with(endIndex, { ...end, ...arriving(end, endIn) })
    .toSpliced(endIndex, 0, {
      id: pointId,
      ...middle,
      ...arriving(middle, middleIn),
      ...leaving(middle, middleOut),
    });
}
