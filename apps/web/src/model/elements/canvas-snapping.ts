import { nearestRightAngle } from '../../lib/points.ts';
import type { CanvasSize } from '../project/types.ts';
import { MIN_TRANSFORM_SCALE } from './defaults.ts';

/** Screen pixels within which something on the preview snaps. */
export const SNAP_THRESHOLD_SCREEN_PIXELS = 8;

/** A line of the canvas that something stands on: its distance from the canvas's middle, in canvas pixels. */
export interface SnapLine {
  readonly type: 'vertical' | 'horizontal';
  readonly position: number;
}

interface Point {
  readonly x: number;
  readonly y: number;
}

type Edge = 'left' | 'right' | 'top' | 'bottom';
/** The sides that are being dragged: they win where others are as near. */
type PreferredEdges = Readonly<Partial<Record<Edge, boolean>>>;

interface SnapInput {
  readonly canvasSize: CanvasSize;
  /** Degrees. */
  readonly rotation?: number;
  /** Canvas pixels: x for vertical lines, y for horizontal ones. */
  readonly snapThreshold: Point;
}

interface ScaleInput extends SnapInput {
  /** The middle of the box, which stays; from the canvas's middle. */
  readonly position: Point;
  /** The box at scale 1. */
  readonly baseWidth: number;
  readonly baseHeight: number;
  readonly preferredEdges?: PreferredEdges;
}

const AXIS = { vertical: 'x', horizontal: 'y' } as const;
type Axis = (typeof AXIS)[SnapLine['type']];

const SIDES: readonly { edge: Edge; type: SnapLine['type']; direction: 1 | -1 }[] = [
  { edge: 'left', type: 'vertical', direction: -1 },
  { edge: 'right', type: 'vertical', direction: 1 },
  { edge: 'top', type: 'horizontal', direction: -1 },
  { edge: 'bottom', type: 'horizontal', direction: 1 },
];

/** How much a box's width and height add to what it takes up along each axis once it is turned. */
function getShares(rotation = 0): Record<Axis, { width: number; height: number }> {
  const angle = (rotation * Math.PI) / 180;
  const cos = Math.abs(Math.cos(angle));
  const sin = Math.abs(Math.sin(angle));
  return { x: { width: cos, height: sin }, y: { width: sin, height: cos } };
}

/** From the box's middle to its outermost points. A mirrored box, whose size is negative, takes up as much. */
function getReach({ width, height }: CanvasSize, rotation?: number): Point {
  const shares = getShares(rotation);
  const along = (axis: Axis) =>
    (Math.abs(width) * shares[axis].width + Math.abs(height) * shares[axis].height) / 2;
  return { x: along('x'), y: along('y') };
}

/** Both edges of the canvas and the line through its middle, in each direction. */
const listLines = ({ width, height }: CanvasSize): SnapLine[] => [
  ...[-width / 2, 0, width / 2].map((position) => ({ type: 'vertical', position }) as const),
  ...[-height / 2, 0, height / 2].map((position) => ({ type: 'horizontal', position }) as const),
];

interface Candidate {
  readonly distance: number;
  readonly isPreferred?: boolean;
}

/** The nearest; of several as near a preferred one, else the first. */
function findBest<Found extends Candidate>(candidates: readonly Found[]): Found | undefined {
  return candidates.reduce<Found | undefined>((best, one) => {
    if (!best || one.distance < best.distance) return one;
    return one.distance === best.distance && one.isPreferred && !best.isPreferred ? one : best;
  }, undefined);
}

/** Moves a box so that its middle or one of its sides stands on a line of the canvas. */
export function snapPosition(input: SnapInput & { proposedPosition: Point; elementSize: CanvasSize }): {
  snappedPosition: Point;
  activeLines: SnapLine[];
} {
  const { proposedPosition, elementSize, canvasSize, rotation, snapThreshold } = input;
  const reach = getReach(elementSize, rotation);
  const snap = (type: SnapLine['type'], canvasLength: number) => {
    const axis = AXIS[type];
    const candidates = [0, -canvasLength / 2, canvasLength / 2].flatMap((line) =>
      [line, line + reach[axis], line - reach[axis]].map((position) => ({
        position,
        line: { type, position: line },
        distance: Math.abs(proposedPosition[axis] - position),
      })),
    );
    return findBest(candidates.filter(({ distance }) => distance <= snapThreshold[axis]));
  };
  const x = snap('vertical', canvasSize.width);
  const y = snap('horizontal', canvasSize.height);
  return {
    snappedPosition: { x: x?.position ?? proposedPosition.x, y: y?.position ?? proposedPosition.y },
    activeLines: [x, y].flatMap((found) => found?.line ?? []),
  };
}

/**
 * The scale that puts a side of the box on a line. `solve` gives the scale with which the box reaches a distance from
 * its middle; one that would mirror the box or make it vanish never counts.
 */
function findScale(input: ScaleInput & { reach: Point; solve: (axis: Axis, distance: number) => number }) {
  const { canvasSize, position, snapThreshold, preferredEdges, reach, solve } = input;
  const candidates = listLines(canvasSize).flatMap((line) => {
    const axis = AXIS[line.type];
    return SIDES.filter(({ type }) => type === line.type).map(({ edge, direction }) => {
      const wanted = (line.position - position[axis]) * direction;
      return {
        line,
        scale: solve(axis, wanted),
        distance: Math.abs(reach[axis] - wanted),
        isWithin: Math.abs(reach[axis] - wanted) <= snapThreshold[axis],
        isPreferred: preferredEdges?.[edge],
      };
    });
  });
  return findBest(
    candidates.filter(({ isWithin, scale }) => isWithin && scale > MIN_TRANSFORM_SCALE && scale < Infinity),
  );
}

/** Scales a box as a whole about its middle. Names every line that a (preferred) side then stands on. */
export function snapScale(input: ScaleInput & { proposedScale: number }): {
  snappedScale: number;
  activeLines: SnapLine[];
} {
  const { proposedScale, position, baseWidth, baseHeight, rotation, canvasSize, preferredEdges } = input;
  const base = getReach({ width: baseWidth, height: baseHeight }, rotation);
  const found = findScale({
    ...input,
    reach: { x: base.x * proposedScale, y: base.y * proposedScale },
    solve: (axis, distance) => distance / base[axis],
  });
  if (!found) return { snappedScale: proposedScale, activeLines: [] };
  const isReached = ({ type, position: line }: SnapLine) =>
    SIDES.some((side) => {
      if (side.type !== type || (preferredEdges && !preferredEdges[side.edge])) return false;
      const axis = AXIS[type];
      return Math.abs(base[axis] * found.scale - (line - position[axis]) * side.direction) <= 1;
    });
  return { snappedScale: found.scale, activeLines: listLines(canvasSize).filter(isReached) };
}

export interface SnappedAxis {
  readonly snappedScale: number;
  /** Infinity when nothing is near. */
  readonly snapDistance: number;
  readonly activeLines: readonly SnapLine[];
}

/** Scales width and height for themselves, each while the other keeps its proposed scale. */
export function snapScaleAxes(input: ScaleInput & { proposedScaleX: number; proposedScaleY: number }): {
  x: SnappedAxis;
  y: SnappedAxis;
} {
  const { proposedScaleX, proposedScaleY, baseWidth, baseHeight, rotation } = input;
  const shares = getShares(rotation);
  const size = { width: Math.abs(baseWidth * proposedScaleX), height: Math.abs(baseHeight * proposedScaleY) };
  const reach = getReach(size, rotation);
  const snap = (scaled: 'width' | 'height', base: number, proposedScale: number): SnappedAxis => {
    const other = scaled === 'width' ? 'height' : 'width';
    const found = findScale({
      ...input,
      reach,
      solve: (axis, distance) =>
        // A side along which this scale runs never moves.
        shares[axis][scaled] > 1e-6
          ? (2 * distance - size[other] * shares[axis][other]) / (Math.abs(base) * shares[axis][scaled])
          : 0,
    });
    if (!found) return { snappedScale: proposedScale, snapDistance: Infinity, activeLines: [] };
    const snappedScale = proposedScale < 0 ? -found.scale : found.scale;
    return { snappedScale, snapDistance: found.distance, activeLines: [found.line] };
  };
  return { x: snap('width', baseWidth, proposedScaleX), y: snap('height', baseHeight, proposedScaleY) };
}

const ROTATION_THRESHOLD = 5;

/** Turns to a right angle nearby; 357 degrees become 360, not 0. */
export function snapRotation({ proposedRotation }: { proposedRotation: number }): {
  snappedRotation: number;
  isSnapped: boolean;
} {
  const target = nearestRightAngle(proposedRotation);
  const isSnapped = Math.abs(proposedRotation - target) <= ROTATION_THRESHOLD;
  return { snappedRotation: isSnapped ? target : proposedRotation, isSnapped };
}
