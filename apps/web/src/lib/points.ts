/** On a plane whose y grows downwards; angles are degrees, clockwise. */
export interface Point {
  readonly x: number;
  readonly y: number;
}

/** The offset after turning it about the origin. */
export function turn(x: number, y: number, degrees: number): Point {
  const angle = (degrees * Math.PI) / 180;
  return { x: x * Math.cos(angle) - y * Math.sin(angle), y: x * Math.sin(angle) + y * Math.cos(angle) };
}

export const angleOf = ({ x, y }: Point): number => (Math.atan2(y, x) * 180) / Math.PI;

export const nearestRightAngle = (degrees: number): number => 90 * Math.round(degrees / 90);

export const plus = (a: Point, b: Point): Point => ({ x: a.x + b.x, y: a.y + b.y });

export const minus = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y });

export const distanceBetween = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y);

/** At 0 the first point, at 1 the second. */
export const between = (a: Point, b: Point, share: number): Point => ({
  x: a.x + (b.x - a.x) * share,
  y: a.y + (b.y - a.y) * share,
});

/** The corners of the upright box around the points. */
export function getExtent(points: readonly Point[]): { min: Point; max: Point } {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
  return { min: { x: Math.min(...xs), y: Math.min(...ys) }, max: { x: Math.max(...xs), y: Math.max(...ys) } };
}
