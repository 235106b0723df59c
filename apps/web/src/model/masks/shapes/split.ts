import { clamp } from '../../../lib/numbers.ts';
import { between, minus, type Point, plus, turn } from '../../../lib/points.ts';
import { computeCommonParamUpdate } from '../drag.ts';
import { getLineMaskHandlePositions, getLineMaskOverlay } from '../handles.ts';
import { CENTER_PARAMS, getCenteredMaskParams, ROTATION_PARAM } from '../params.ts';
import { boundsAtOrigin, getMaskCenter, setMaskLocalCenter } from '../place.ts';
import { snapMaskPlace } from '../snapping.ts';
import type {
  MaskBox,
  MaskDefinition,
  MaskDrag,
  MaskParams,
  MaskPlace,
  MaskRenderer,
  MaskSnap,
} from '../types.ts';

type SplitBox = MaskBox<MaskPlace>;

/** The kept side reaches this much over the box, whose own smooth edge would else show through an inverted mask. */
const OVERLAP = 1;

/** Smallest area that is worth filling, in square pixels. */
const MIN_AREA = 0.5;

const withoutDust = (value: number) => (Math.abs(value) < 1e-10 ? 0 : value);

/** The dividing line: a point on it, and the direction of the side that stays visible. */
function readLine(box: SplitBox): { point: Point; normal: Point } {
  const { x, y } = turn(1, 0, box.resolvedParams.rotation);
  return {
    point: getMaskCenter(box.resolvedParams, boundsAtOrigin(box)),
    normal: { x: withoutDust(x), y: withoutDust(y) },
  };
}

interface Edge {
  readonly end: Point;
  readonly isStartKept: boolean;
  readonly isEndKept: boolean;
  /** Where the line crosses the edge. */
  readonly crossing: Point | undefined;
}

/** The edges of the box, or of one that reaches over it, clockwise from the top left. */
function listEdges(box: SplitBox, overlap = 0): Edge[] {
  const { point, normal } = readLine(box);
  const [left, right] = [-overlap, box.width + overlap];
  const [top, bottom] = [-overlap, box.height + overlap];
  const corners = [
    { x: left, y: top },
    { x: right, y: top },
    { x: right, y: bottom },
    { x: left, y: bottom },
  ];
  const distance = ({ x, y }: Point) => (x - point.x) * normal.x + (y - point.y) * normal.y;
  return corners.map((start, index) => {
    const end = corners[(index + 1) % corners.length] ?? start;
    const [from, to] = [distance(start), distance(end)];
    const share = from / (from - to);
    const crosses = Math.abs(from - to) >= 1e-10 && share >= 0 && share <= 1;
    return {
      end,
      isStartKept: from >= 0,
      isEndKept: to >= 0,
      crossing: crosses ? between(start, end, share) : undefined,
    };
  });
}

function areaOf(points: readonly Point[]): number {
  const doubled = points.reduce((sum, { x, y }, index) => {
    const next = points[(index + 1) % points.length] ?? { x, y };
    return sum + x * next.y - next.x * y;
  }, 0);
  return Math.abs(doubled) / 2;
}

/** The part of the box on the visible side. */
export function listKeptCorners(box: SplitBox, overlap?: number): Point[] {
  const points = listEdges(box, overlap).flatMap(({ end, isStartKept, isEndKept, crossing }) => [
    ...(isStartKept !== isEndKept && crossing ? [crossing] : []),
    ...(isEndKept ? [end] : []),
  ]);
  return points.length >= 3 && areaOf(points) >= MIN_AREA ? points : [];
}

/** The two ends of the line within the box; none when it misses the box. */
export function listLineEnds(box: SplitBox): Point[] {
  const ends: Point[] = [];
  for (const { crossing } of listEdges(box)) {
    const isNew = ends.every(
      ({ x, y }) => !crossing || Math.abs(x - crossing.x) >= 1e-6 || Math.abs(y - crossing.y) >= 1e-6,
    );
    if (crossing && isNew) ends.push(crossing);
  }
  return ends.length === 2 ? ends : [];
}

function pathThrough(points: readonly Point[]): Path2D {
  const path = new Path2D();
  for (const { x, y } of points) path.lineTo(x, y);
  return path;
}

const renderer: MaskRenderer = {
  body: {
    kind: 'drawWithFeather',
    drawWithFeather: ({ ctx, feather, ...box }) => {
      const { point, normal } = readLine(box);
      const [x, y] = [(normal.x * feather) / 2, (normal.y * feather) / 2];
      const edge = ctx.createLinearGradient(point.x - x, point.y - y, point.x + x, point.y + y);
      edge.addColorStop(0, 'rgba(255,255,255,0)');
      edge.addColorStop(1, 'white');
      ctx.fillStyle = edge;
      ctx.fillRect(-OVERLAP, -OVERLAP, box.width + 2 * OVERLAP, box.height + 2 * OVERLAP);
    },
    opaqueFastPath: { buildPath: (box) => pathThrough(listKeptCorners(box, OVERLAP)) },
  },
  stroke: { kind: 'strokeFromPath', buildStrokePath: (box) => pathThrough(listLineEnds(box)) },
};

const LEFT = { x: -1, y: 0 };

/** The line's point stays on the canvas, and its handles with it. */
function computeParamUpdate(drag: MaskDrag): Partial<MaskParams> {
  const update = computeCommonParamUpdate(drag, LEFT);
  if (update.centerX === undefined || update.centerY === undefined) return update;
  const { bounds, canvasSize, canvasRotation = 0 } = drag;
  const middle = { x: canvasSize.width / 2, y: canvasSize.height / 2 };
  const moved = minus(getMaskCenter({ ...drag.startParams, ...update }, bounds), middle);
  const { x, y } = turn(moved.x, moved.y, -canvasRotation);
  const held = turn(
    clamp({ value: x, min: -middle.x, max: middle.x }),
    clamp({ value: y, min: -middle.y, max: middle.y }),
    canvasRotation,
  );
  const center = minus(plus(middle, held), { x: bounds.cx, y: bounds.cy });
  return setMaskLocalCenter({ center, bounds });
}

/** A line has no size: its point itself snaps. */
const snapSplitMaskInteraction = (input: MaskSnap) => snapMaskPlace(input, { width: 0, height: 0 });

/** Keeps what lies on one side of a line. Wipes are drawn with it as well. */
export const splitMaskDefinition: MaskDefinition = {
  type: 'split',
  name: 'Split',
  features: { hasPosition: true, hasRotation: true, sizeMode: 'none' },
  params: [...CENTER_PARAMS, ROTATION_PARAM],
  buildDefault: () => ({ type: 'split', params: getCenteredMaskParams() }),
  computeParamUpdate,
  interaction: {
    getInteraction: ({ params, bounds, displayScale }) => ({
      handles: getLineMaskHandlePositions({ ...params, bounds, displayScale }),
      overlays: [getLineMaskOverlay({ ...params, bounds })],
    }),
    snap: snapSplitMaskInteraction,
  },
  renderer,
};
