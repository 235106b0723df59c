/*
 * Checks that the box reported for a text encloses what its drawing paints. A text clip is built
 * into a scene, resolved, and described as a texture that carries both the box and the draw
 * function. The test draws it, clears the box and counts what remains.
 */
import { expect, test } from 'vitest';
import { clip, sceneTracks } from '../../testing/scenes.ts';
import { buildScene } from './build-scene.ts';
import { buildFrameDescriptor } from './frame-descriptor.ts';
import { resolveRenderTree } from './resolve.ts';

/**
 * The frame is half the canvas, so a box left in canvas pixels would come out twice too large.
 */
const CANVAS = { width: 640, height: 360 };
const FRAME = { width: 320, height: 180 };

test.each<[string, object]>([
  ['as it comes', {}],
  ['turned and stretched', { 'transform.rotate': 70, 'transform.scaleX': 2, 'transform.scaleY': 0.5 }],
  ['moved, with an outline', { 'transform.positionX': -200, 'stroke.enabled': true, 'stroke.width': 40 }],
  [
    'with a far and soft shadow',
    { 'shadow.enabled': true, 'shadow.distance': 60, 'shadow.blur': 50, 'shadow.opacity': 100 },
  ],
  [
    'on a wide background',
    { 'background.enabled': true, 'background.paddingX': 90, 'background.offsetY': 40 },
  ],
  ['underlined, in two lines', { content: 'Ågj\nfÇ', textDecoration: 'underline', fontSize: 20 }],
])('nothing of a text is painted outside its box: %s', async (_name, params) => {
  // The case's own parameters come last and can replace the sample text and size.
  const tracks = sceneTracks([], [clip('text', [0, 4], { content: 'Ågf', fontSize: 12, ...params })]);
  const node = buildScene({
    canvasSize: CANVAS,
    tracks,
    mediaAssets: [],
    duration: 0,
    background: { type: 'color', color: 'transparent' },
  });
  await resolveRenderTree({ node, renderer: FRAME, time: 0 });
  const [texture] = buildFrameDescriptor({ node, renderer: FRAME }).textures;
  if (texture?.kind !== 'rendered' || !texture.box) throw new Error('The text has no box.');

  const context = new OffscreenCanvas(FRAME.width, FRAME.height).getContext('2d');
  if (!context) throw new Error('No 2D context');
  texture.draw(context);
  const { x, y, width, height } = texture.box;
  expect(x >= 0 && y >= 0 && x + width <= FRAME.width && y + height <= FRAME.height).toBe(true);
  // Reads the canvas afresh at each call and counts pixels whose alpha is above 0.
  const count = () => {
    const { data } = context.getImageData(0, 0, FRAME.width, FRAME.height);
    return data.filter((value, index) => index % 4 === 3 && value > 0).length;
  };
  // Without this, a text that painted nothing would pass.
  expect(count()).toBeGreaterThan(20);
  context.clearRect(x, y, width, height);
  expect(count()).toBe(0);
});
