import { expect, test } from 'vitest';
import { clip, mediaAsset, sceneTracks } from '../../../testing/scenes.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import { CanvasRenderer } from '../canvas-renderer.ts';
import { buildScene } from '../scene/build-scene.ts';

const SIZE = { width: 1920, height: 1080 };

const disc = (size: string) =>
  new File(
    [
      `<svg xmlns="http://www.w3.org/2000/svg" ${size} viewBox="0 0 16 16"><circle cx="8" cy="8" r="3" fill="#fff"/></svg>`,
    ],
    'disc.svg',
    { type: 'image/svg+xml' },
  );
const mediaAssets = [mediaAsset('tiny', disc('width="16" height="16"')), mediaAsset('sizeless', disc(''))];

/** The green of the frame's middle row. */
async function drawMiddleRow(...clips: TrackElement[]) {
  const tracks = sceneTracks([], ...clips.map((one) => [one]));
  const background = { type: 'color', color: '#000000' } as const;
  const node = buildScene({
    canvasSize: SIZE,
    tracks,
    mediaAssets,
    duration: 0,
    background,
    skipsBrokenClips: true,
  });
  const targetCanvas = new OffscreenCanvas(SIZE.width, SIZE.height);
  await new CanvasRenderer({ ...SIZE, fps: { numerator: 30, denominator: 1 } }).renderToCanvas({
    node,
    time: 0,
    targetCanvas,
  });
  const { data = [] } = targetCanvas.getContext('2d')?.getImageData(0, 540, SIZE.width, 1) ?? {};
  return { greens: [...data].filter((_value, index) => index % 4 === 1), problems: node.problems };
}

const sticker = (stickerId: string, params = {}) =>
  clip('sticker', [0, 1], params, { stickerId, name: stickerId, intrinsicWidth: 200, intrinsicHeight: 200 });
const doubled = { 'transform.scaleX': 2, 'transform.scaleY': 2 };

test.each([
  ['a tiny SVG', clip('image', [0, 1], {}, { mediaId: 'tiny' }), 405],
  [
    'a cropped one without a size',
    clip('image', [0, 1], { 'crop.top': 0.2, 'crop.bottom': 0.2 }, { mediaId: 'sizeless' }),
    675,
  ],
  ['a flag', sticker('flags:JP', doubled), 1920 - 1343],
])('%s is sharp when it fills the frame', async (_name, element, white) => {
  const { greens } = await drawMiddleRow(element);
  expect(Math.abs(greens.filter((green) => green > 128).length - white)).toBeLessThan(4);
  expect(greens.filter((green) => green > 25 && green < 230).length).toBeLessThanOrEqual(4);
});

test('a sticker that is not there is left out with its reason', async () => {
  const { greens, problems } = await drawMiddleRow(
    ...['shapes:circle', 'flags:ZZ', 'emoji:x', 'KR'].map((id) => sticker(id)),
  );
  expect([greens[400], greens[960]]).toEqual([0, 255]);
  expect(problems.toSorted()).toEqual([
    expect.stringContaining('Invalid sticker ID format'),
    expect.stringContaining('Unknown sticker provider: emoji'),
    expect.stringContaining('Failed to load sticker: flags:ZZ'),
  ]);
});
