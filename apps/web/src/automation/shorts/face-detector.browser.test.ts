/*
 * Paints a simple face from ellipses on a wide canvas and checks where the finder reports it. The
 * same finder first looks at the bare background, so a false hit, or a detector that failed to
 * load, fails the test before a face is drawn.
 */
import { expect, test } from 'vitest';
import { createCanvasSurface } from '../../lib/canvas-surface.ts';
import { createFaceFinder } from './face-detector.ts';

const SIZE = { width: 1280, height: 720 };

/** Hair, skin, brows, eyes, nose and mouth: colour, middle and radii. */
const FACE = [
  ['#321', 0, -25, 105, 125],
  ['#e0ac8a', 0, 10, 88, 115],
  ...[-36, 36].flatMap(
    (x) =>
      [
        ['#432', x, -36, 24, 5],
        ['#eee', x, -14, 18, 9],
        ['#211', x, -14, 9, 9],
      ] as const,
  ),
  ['#b87c5e', 0, 32, 17, 9],
  ['#a44', 0, 68, 32, 10],
] as const;

test.for([0.2, 0.8])('finds a face at %f of a wide picture', async (x) => {
  const { canvas, context } = createCanvasSurface(SIZE);
  context.fillStyle = '#9ab';
  context.fillRect(0, 0, SIZE.width, SIZE.height);
  const findFaces = await createFaceFinder();
  expect(await findFaces?.({ picture: canvas, ...SIZE })).toEqual([]);
  context.translate(x * SIZE.width, 300);
  for (const [color, left, top, across, down] of FACE) {
    context.fillStyle = color;
    context.beginPath();
    context.ellipse(left, top, across, down, 0, 0, 2 * Math.PI);
    context.fill();
  }
  // One entry is demanded, so a face reported by two squares would fail. One digit allows an error
  // below 0.05, or 64 of the 1280 pixels.
  expect(await findFaces?.({ picture: canvas, ...SIZE })).toMatchObject([{ x: expect.closeTo(x, 1) }]);
});
