/*
 * Checks the pure view geometry with one picture and a viewport of another shape: fitting,
 * converting between spaces, panning limits and resizing. The cases start from the same fitted
 * view, which is safe to share because the functions return new views instead of changing it.
 */
import { expect, it } from 'vitest';
import {
  canvasToOverlay,
  fitView,
  getDisplayScale,
  getSceneBox,
  overlayToCanvas,
  panFrom,
  positionToCanvas,
  resizeView,
  zoomTo,
} from './geometry.ts';

const canvas = { width: 1920, height: 1080 };
/**
 * The scale is the smaller of 960/1920 = 0.5 and 600/1080 ≈ 0.56. At 0.5 the picture is 960×540,
 * which leaves 30 pixels above and below.
 */
const fitted = fitView({ canvas, viewport: { width: 960, height: 600 } });

it('fits the picture into the viewport', () => {
  expect(getSceneBox(fitted)).toEqual({ left: 0, top: 30, width: 960, height: 540 });
  const unmeasured = fitView({ canvas, viewport: { width: 0, height: 0 } });
  expect(getDisplayScale(unmeasured)).toBe(1);
  expect(unmeasured.center).toEqual({ x: 960, y: 540 });
});

it('a point is the same in all spaces, wherever the view is', () => {
  // Zoom 4 on a fit of 0.5 gives scale 2, so a pan of (100, -70) moves the center by (50, -35).
  const view = panFrom(zoomTo(fitted, 4), { x: 960, y: 540 }, { x: 100, y: -70 });
  expect(view.center).toEqual({ x: 1010, y: 505 });
  const point = positionToCanvas(view, { x: 200, y: -100 });
  expect(point).toEqual({ x: 1160, y: 440 });
  // From the viewport's middle: 480 + (1160 - 1010) × 2 = 780 and 300 + (440 - 505) × 2 = 170.
  expect(canvasToOverlay(view, point)).toEqual({ x: 780, y: 170 });
  expect(overlayToCanvas(view, { x: 780, y: 170 })).toEqual(point);
});

it('a picture larger than the viewport always covers it, a smaller one stands in its middle', () => {
  const large = zoomTo(fitted, 2);
  // At zoom 2 the scale is 1, so half the viewport is 480×300 project pixels. The center must stay
  // that far from the edges: x from 480 to 1440, y from 300 to 780.
  const pan = (x: number, y: number) => panFrom(large, large.center, { x, y }).center;
  expect([pan(-9999, -9999), pan(9999, 9999)]).toEqual([
    { x: 480, y: 300 },
    { x: 1440, y: 780 },
  ]);
  expect(panFrom(fitted, fitted.center, { x: 300, y: 300 }).center).toEqual(fitted.center);
  expect([zoomTo(fitted, 0.01).zoom, zoomTo(fitted, 99).zoom]).toEqual([0.25, 16]);
});

it('another picture size starts at fit, another panel size keeps the zoom', () => {
  const view = panFrom(zoomTo(fitted, 2), fitted.center, { x: 9999, y: 0 });
  // Checks identity, not equality: the hook that holds the view compares objects to see whether
  // anything changed.
  expect(resizeView(view, view)).toBe(view);
  const wider = resizeView(view, { canvas, viewport: { width: 1200, height: 600 } });
  // The pan had stopped at x 1440. The wider panel raises the fit to 600/1080 and the scale to
  // about 1.11, so half the viewport is 540 project pixels and the center is pulled back to 1920 -
  // 540 = 1380.
  expect([wider.zoom, wider.center.x]).toEqual([2, 1380]);
  const upright = { width: 1080, height: 1920 };
  expect(resizeView(view, { ...view, canvas: upright })).toEqual(fitView({ ...view, canvas: upright }));
});
