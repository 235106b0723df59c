/*
 * Draws freeform masks by pressing points on the canvas, then adds and removes points and checks
 * where the anchors end up. Stored points are fractions relative to a centre that moves with each
 * press, so the tests turn them back into canvas pixels before comparing.
 */
import { expect, test } from 'vitest';
import { distanceBetween, type Point } from '../../lib/points.ts';
import { findClosestPointOnFreeformSegment, freeformLocalPointToCanvas } from './freeform-path.ts';
import {
  appendPointToFreeformPathMask,
  type FreeformMaskParams,
  insertPointOnFreeformSegment,
  placePath,
  removeFreeformPathPoints,
} from './pen.ts';
import { freeformMaskDefinition } from './shapes/freeform.ts';

const bounds = { cx: 960, cy: 540, width: 1920, height: 1080 };
const empty = freeformMaskDefinition.buildDefault({}).params;

/**
 * Each press works on the params that the one before returned, so the centre is moved anew every
 * time.
 */
const draw = (from: FreeformMaskParams, ...presses: [number, number][]) =>
  presses.reduce(
    (params, [x, y]) => appendPointToFreeformPathMask({ params, bounds, canvasPoint: { x, y } }),
    from,
  );

const anchorsOf = (params: FreeformMaskParams) =>
  params.path.map((point) => {
    const { x, y } = freeformLocalPointToCanvas({ ...params, bounds }, point);
    return [Math.round(x), Math.round(y)];
  });

const square = { ...draw(empty, [100, 100], [500, 100], [500, 500], [100, 500]), closed: true };

test('the centre follows the points, which stay where they were pressed', () => {
  // The middle of the two presses is 1056, and (1056 - 960) / 1920 = 0.05. Each point lies 96
  // pixels from it, again 0.05.
  expect(draw(empty, [960, 540], [1152, 540])).toMatchObject({
    centerX: expect.closeTo(0.05),
    centerY: 0,
    path: [
      { x: expect.closeTo(-0.05), y: 0 },
      { x: expect.closeTo(0.05), y: 0 },
    ],
  });
  // A single point lies on the centre, so turning and scaling leave it at 100,100. The later
  // presses must be converted back through both.
  const turned = draw({ ...draw(empty, [100, 100]), rotation: 30, scale: 2 }, [700, 200], [300, 900]);
  expect(anchorsOf(turned).join(' ')).toBe('100,100 700,200 300,900');
});

test('a point on the closing segment becomes the first; a segment that is not there takes none', () => {
  // Segment 3 runs from the last anchor back to the first and exists only while the path is
  // closed.
  const press = { bounds, canvasPoint: { x: 90, y: 200 }, segmentIndex: 3 };
  const inserted = insertPointOnFreeformSegment({ ...press, params: square });
  expect(anchorsOf(inserted?.params ?? empty).join(' ')).toBe('100,200 100,100 500,100 500,500 100,500');
  expect(inserted?.params.path[0]?.id).toBe(inserted?.pointId);
  expect(insertPointOnFreeformSegment({ ...press, params: { ...square, closed: false } })).toBeNull();
  expect(insertPointOnFreeformSegment({ ...press, params: square, segmentIndex: -1 })).toBeNull();
});

test('a curve keeps its shape when it gets a point', () => {
  // The controls are fractions of the clip, so segment 0 leaves 216 pixels upwards and arrives
  // from 192 pixels to the right.
  const curved = { ...square, path: square.path.map((point) => ({ ...point, outY: -0.2, inX: 0.1 })) };
  const closest = (params: FreeformMaskParams, segmentIndex: number, canvasPoint: Point) =>
    findClosestPointOnFreeformSegment({ ...placePath(params, bounds), segmentIndex, canvasPoint })?.point ?? {
      x: 0,
      y: 0,
    };
  const after =
    insertPointOnFreeformSegment({ params: curved, bounds, segmentIndex: 0, canvasPoint: { x: 300, y: 0 } })
      ?.params ?? empty;
  for (const x of [120, 250, 400, 540]) {
    const onCurve = closest(curved, 0, { x, y: 0 });
    // The old segment is now segments 0 and 1, and a point of it may lie on either, so the nearer
    // one counts.
    const gaps = [0, 1].map((index) => distanceBetween(closest(after, index, onCurve), onCurve));
    expect(Math.min(...gaps)).toBeLessThan(0.5);
  }
});

test('a path opens when fewer than three points are left', () => {
  const ids = square.path.map(({ id }) => id);
  const closedWithout = (pointIds: string[]) =>
    removeFreeformPathPoints({ params: square, pointIds })?.closed;
  // Removing one of four points leaves three and a closed path, removing two opens it, and an
  // unknown id yields no result.
  expect([ids.slice(3), ids.slice(2), ['other']].map(closedWithout)).toEqual([true, false, undefined]);
});
