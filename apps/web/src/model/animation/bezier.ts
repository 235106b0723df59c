/** The arithmetic of curved segments between two keys. */
import type { ScalarKeyframe } from './types.ts';

/** Default handles are fractions of ticks: they stand in for absent ones and are never stored. */
export interface Handle {
  readonly dt: number;
  readonly dv: number;
}

type CurveKey = Pick<ScalarKeyframe, 'time' | 'value' | 'leftHandle' | 'rightHandle'>;
export interface Segment {
  readonly leftKey: CurveKey;
  readonly rightKey: CurveKey;
}

export function getBezierPoint(input: {
  progress: number;
  p0: number;
  p1: number;
  p2: number;
  p3: number;
}): number {
  const { progress: u, p0, p1, p2, p3 } = input;
  const v = 1 - u;
  return v * v * v * p0 + 3 * v * v * u * p1 + 3 * v * u * u * p2 + u * u * u * p3;
}

/** On the straight line between the keys, so that a segment without handles moves like a linear one. */
export const getDefaultRightHandle = ({ leftKey, rightKey }: Segment): Handle => ({
  dt: (rightKey.time - leftKey.time) / 3,
  dv: (rightKey.value - leftKey.value) / 3,
});

export const getDefaultLeftHandle = ({ leftKey, rightKey }: Segment): Handle => ({
  dt: -(rightKey.time - leftKey.time) / 3,
  dv: -(rightKey.value - leftKey.value) / 3,
});

/** The handles that shape a segment: the left key's right one and the right key's left one. */
export const getSegmentHandles = (segment: Segment): { outgoing: Handle; incoming: Handle } => ({
  outgoing: segment.leftKey.rightHandle ?? getDefaultRightHandle(segment),
  incoming: segment.rightKey.leftHandle ?? getDefaultLeftHandle(segment),
});

/** How far along the curve it reaches the time; 20 halvings are exact to half a millionth of the segment. */
export function solveBezierProgressForTime({ time, ...segment }: Segment & { time: number }): number {
  const { outgoing, incoming } = getSegmentHandles(segment);
  const p0 = segment.leftKey.time;
  const p3 = segment.rightKey.time;
  const times = { p0, p1: p0 + outgoing.dt, p2: p3 + incoming.dt, p3 };
  let low = 0;
  let high = 1;
  for (let step = 0; step < 20; step++) {
    const progress = (low + high) / 2;
    if (getBezierPoint({ progress, ...times }) < time) low = progress;
    else high = progress;
  }
  return (low + high) / 2;
}

export function getBezierValueAtTime({ time, ...segment }: Segment & { time: number }): number {
  const { outgoing, incoming } = getSegmentHandles(segment);
  const p0 = segment.leftKey.value;
  const p3 = segment.rightKey.value;
  const progress = solveBezierProgressForTime({ time, ...segment });
  return getBezierPoint({ progress, p0, p1: p0 + outgoing.dv, p2: p3 + incoming.dv, p3 });
}
