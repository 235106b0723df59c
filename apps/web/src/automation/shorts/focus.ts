/** Where in a picture to look, over time. Places are shares of its width and height. */
import { clamp } from '../../lib/numbers.ts';
import { EPSILON } from '../clip-time.ts';

export interface FocusPoint {
  readonly time: number;
  readonly x: number;
  readonly y: number;
}

export interface FaceSample extends FocusPoint {
  readonly found: boolean;
}

export interface FocusPath {
  readonly mode: 'tracking' | 'stationary';
  readonly points: readonly FocusPoint[];
  /** The share of samples with a face. */
  readonly coverage: number;
}

export const CENTER = { x: 0.5, y: 0.5 };
const MEDIAN_RADIUS = 2;
const SMOOTHING = 0.15;

const byTime = (a: FocusPoint, b: FocusPoint) => a.time - b.time;
const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;

/**
 * Each axis has its own median, so the result may be a place where no sample lies. An even count
 * takes the upper of the two middle values; no points give the centre.
 */
function medianPlace(points: readonly FocusPoint[]) {
  const median = (axis: 'x' | 'y') =>
    points.map((point) => point[axis]).sort((a, b) => a - b)[points.length >> 1] ?? CENTER[axis];
  return { x: median('x'), y: median('y') };
}

/** A face's path without gaps, outliers and jitter. */
export function smoothFocusPath(input: {
  samples: readonly FaceSample[];
  stationaryStd?: number;
}): FocusPath {
  const { stationaryStd = 0.04 } = input;
  const samples = input.samples.toSorted(byTime);
  const faces = samples.filter(({ found }) => found);
  // Leaving here also keeps the divisions below from meeting an empty list.
  if (!faces[0]) return { mode: 'stationary', points: [{ time: 0, ...CENTER }], coverage: 0 };
  // Samples before the first face borrow its place; later gaps keep the last face seen.
  let [lastFace] = faces;
  const filled = samples.map((sample) => {
    if (sample.found) lastFace = sample;
    return { ...lastFace, time: sample.time };
  });
  const points: FocusPoint[] = [];
  for (const [index, { time }] of filled.entries()) {
    // Up to five samples, fewer at the ends: an outlier of one or two among five can't move the
    // median.
    const goal = medianPlace(filled.slice(Math.max(0, index - MEDIAN_RADIUS), index + MEDIAN_RADIUS + 1));
    const { x, y } = points.at(-1) ?? goal;
    // Each step goes 15% of the way: from 0.3 towards 0.7 it reaches 0.36. The first point is its
    // own goal, so the path doesn't drift in from elsewhere.
    points.push({ time, x: x + SMOOTHING * (goal.x - x), y: y + SMOOTHING * (goal.y - y) });
  }
  const coverage = faces.length / samples.length;
  const meanX = mean(points.map(({ x }) => x));
  // Only sideways spread counts. The comparison is strict, so a limit of 0 always gives
  // 'tracking', with one point for each sample, which reframeShort needs to match them by index.
  return Math.sqrt(mean(points.map(({ x }) => (x - meanX) ** 2))) < stationaryStd
    ? { mode: 'stationary', points: [{ time: 0, ...medianPlace(points) }], coverage }
    : { mode: 'tracking', points, coverage };
}

/** Framings that are held, each from its time on: the next begins only where the focus stays away for a while. */
export function planHoldSegments(input: {
  samples: readonly FocusPoint[];
  jump?: number;
  minHoldSeconds?: number;
}): FocusPoint[] {
  const { samples, jump = 0.12, minHoldSeconds = 2 } = input;
  let hold: FocusPoint[] = [];
  let pending: FocusPoint[] = [];
  const holds = [hold];
  for (const sample of samples.toSorted(byTime)) {
    // The first sample is measured against itself and so always joins the first hold.
    const { x, y } = hold.length > 0 ? medianPlace(hold) : sample;
    if (Math.abs(sample.x - x) <= jump && Math.abs(sample.y - y) <= 1.5 * jump) {
      hold.push(sample);
      // One sample back in the old framing cancels the move, however long it had been pending.
      pending = [];
      continue;
    }
    const [first] = pending;
    pending.push(sample);
    if (first && sample.time - first.time >= minHoldSeconds - EPSILON) {
      // The new hold starts with the first sample that strayed, not at the moment the move is
      // confirmed. A move still pending at the end is dropped.
      [hold, pending] = [pending, []];
      holds.push(hold);
    }
  }
  // No samples still give one framing: the centre, from time 0.
  return holds.map((points) => ({ time: points[0]?.time ?? 0, ...medianPlace(points) }));
}

/** The middle of the crop that holds the most weight; the picture's middle where nothing stands out. */
export function bestCropCenter(input: { columns: readonly number[]; cropFraction: number }): number {
  const { columns } = input;
  const count = columns.length;
  const width = Math.max(1, Math.round(clamp({ value: input.cropFraction, min: 0.05, max: 1 }) * count));
  const weightOf = (from: number, to: number) =>
    columns.slice(from, to).reduce((sum, weight) => sum + weight, 0);
  let best = { start: 0, weight: weightOf(0, width) };
  for (let start = 1; start + width <= count; start++) {
    const weight = weightOf(start, start + width);
    // On equal weight the leftmost crop stays.
    if (weight > best.weight + EPSILON) best = { start, weight };
  }
  const total = weightOf(0, count);
  // The crop must beat an even share by 5 points: 3 of 10 columns need more than 35% of the
  // weight.
  const standsOut = total > 1e-6 && best.weight > total * (width / count + 0.05);
  return standsOut ? (best.start + width / 2) / count : CENTER.x;
}
