import { clamp01 } from '../../lib/numbers.ts';

/** Input and output, both from 0 to 1. */
export type CurvePoint = readonly [x: number, y: number];
/** In the order in which the points were made. */
export type Curve = readonly CurvePoint[];

export const STRAIGHT_CURVE: Curve = [
  [0, 0],
  [1, 1],
];

const SAME_X = 1e-6;

export const isIdentityCurve = (curve: Curve): boolean => curve.every(([x, y]) => Math.abs(x - y) < 1e-4);

export const serializeCurve = (points: Curve): string =>
  JSON.stringify(points.map((point) => point.map((value) => Number(value.toFixed(4)))));

const isCoordinate = (value: unknown) =>
  Number.isFinite(typeof value === 'string' && value.trim() ? Number(value) : value);

const isPoint = (entry: unknown): entry is [unknown, unknown] =>
  Array.isArray(entry) && entry.length === 2 && entry.every(isCoordinate);

/** Null for what is no list of points. */
export function parseCurve(text: unknown): Curve | null {
  try {
    const list: unknown = typeof text === 'string' && JSON.parse(text);
    if (!Array.isArray(list) || !list.every(isPoint)) return null;
    return list.map(([x, y]) => [clamp01(Number(x)), clamp01(Number(y))]);
  } catch {
    return null;
  }
}

interface Knot {
  readonly x: number;
  readonly y: number;
  slope: number;
}

const slopeBetween = (from: Knot, to: Knot) => (to.y - from.y) / (to.x - from.x);

/** Slopes with which the curve never swings beyond its points (Fritsch and Carlson). */
function findSlopes(knots: readonly Knot[]): void {
  for (const [index, knot] of knots.entries()) {
    const [previous, next] = [knots[index - 1], knots[index + 1]];
    const before = previous && slopeBetween(previous, knot);
    const after = next && slopeBetween(knot, next);
    if (before === undefined || after === undefined) knot.slope = before ?? after ?? 0;
    else knot.slope = before * after <= 0 ? 0 : (before + after) / 2;
  }
  for (const [index, from] of knots.entries()) {
    const to = knots[index + 1];
    if (!to) break;
    const slope = Math.abs(slopeBetween(from, to));
    const limit = slope < 1e-9 ? 0 : Math.min(1, (3 * slope) / Math.hypot(from.slope, to.slope));
    from.slope *= limit;
    to.slope *= limit;
  }
}

function between(from: Knot, to: Knot, x: number): number {
  const width = to.x - from.x;
  const t = (x - from.x) / width;
  const bend = t * (1 - t) * width * (from.slope * (1 - t) - to.slope * t);
  return from.y + (to.y - from.y) * t * t * (3 - 2 * t) + bend;
}

/** The curve through the points at evenly spaced places from 0 to 1; beyond the outer points it is flat. */
export function curveLut(points: Curve, size: number): Float32Array {
  const knots = points
    .map(([x, y]): Knot => ({ x, y, slope: 0 }))
    .sort((a, b) => a.x - b.x)
    .filter(({ x }, index, sorted) => x - (sorted[index - 1]?.x ?? Number.NEGATIVE_INFINITY) > SAME_X);
  findSlopes(knots);
  const table = new Float32Array(size);
  let next = 0;
  for (let index = 0; index < size; index++) {
    const x = index / (size - 1);
    while ((knots[next]?.x ?? 2) <= x) next++;
    const [from, to] = [knots[next - 1], knots[next]];
    table[index] = from && to ? between(from, to, x) : ((from ?? to)?.y ?? x);
  }
  return table;
}

/** The same for a curve that goes on from its right end at its left one; without points it is flat at the middle. */
export function wrappedCurveLut(points: Curve, size: number): Float32Array {
  if (points.length === 0) return new Float32Array(size).fill(0.5);
  const thrice = [0, 1, 2].flatMap((turn) => points.map(([x, y]): CurvePoint => [(x + turn) / 3, y]));
  return curveLut(thrice, 3 * size).subarray(size, 2 * size);
}
