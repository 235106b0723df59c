import { expect, it } from 'vitest';
import { clip, sceneTracks } from '../../../testing/scenes.ts';
import { getRenderPlace } from '../render-size.ts';
import { resolveRenderTree } from '../resolve/resolve.ts';
import { buildScene } from '../scene/build-scene.ts';
import type { TextNode } from '../scene/nodes.ts';
import { findTextBox } from './text-box.ts';
import { drawTextInFrame } from './text-node.ts';

const plain = { fontFamily: 'Georgia', content: 'fjÂg\nf', fontSize: 10 };

it.each([
  ['letters beyond their lines', { lineHeight: 0.3, fontStyle: 'italic', letterSpacing: -8 }],
  ['a shadow', { 'shadow.enabled': true, 'shadow.distance': 90, 'shadow.blur': 120, 'shadow.opacity': 100 }],
  [
    'an outline and an underline',
    { 'stroke.enabled': true, 'stroke.width': 30, textDecoration: 'underline' },
  ],
  ['a background', { 'background.enabled': true, 'background.offsetX': 200, textAlign: 'right' }],
  [
    'a turned and stretched text',
    { 'transform.rotate': 33, 'transform.scaleX': 2, 'transform.scaleY': -0.7 },
  ],
  ['a text half outside', { 'transform.positionX': 900, 'transform.positionY': -500 }],
])('finds all that is painted of %s', async (_name, params) => {
  const canvasSize = { width: 1920, height: 1080 };
  const frame = { width: 480, height: 270 };
  const node = buildScene({
    canvasSize,
    tracks: sceneTracks([], [clip('text', [0, 1], { ...plain, ...params })]),
    mediaAssets: [],
    duration: 0,
    background: { type: 'color', color: 'transparent' },
  });
  await resolveRenderTree({ node, renderer: frame, time: 0 });
  const [text] = node.children as TextNode[];
  const context = new OffscreenCanvas(frame.width, frame.height).getContext('2d');
  if (!text || !context) throw new Error('nothing to draw');
  const place = getRenderPlace(canvasSize, frame);
  drawTextInFrame(context, text, place);
  const box = findTextBox(text, place);
  if (!box) throw new Error('no box');
  const isPainted = () =>
    context.getImageData(0, 0, frame.width, frame.height).data.some((value) => value > 0);
  expect(isPainted()).toBe(true);
  context.clearRect(box.x, box.y, box.width, box.height);
  expect(isPainted()).toBe(false);
  expect(box.width * box.height).toBeLessThan(frame.width * frame.height);
});
