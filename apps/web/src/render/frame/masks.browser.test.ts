import { beforeAll, expect, test, vi } from 'vitest';
import { key } from '../../../testing/keyframes.ts';
import { clip, imageFile, mediaAsset, sceneTracks } from '../../../testing/scenes.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import { registerDefaultMasks } from '../../model/masks/default-masks.ts';
import type { MaskType, StoredMaskParams } from '../../model/masks/types.ts';
import type { MediaAsset } from '../../model/project/types.ts';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import { CanvasRenderer } from '../canvas-renderer.ts';
import { gpuRenderer } from '../gpu-renderer.ts';
import { buildScene } from '../scene/build-scene.ts';

const CANVAS = { width: 800, height: 400 };
let mediaAssets: MediaAsset[];

beforeAll(async () => {
  registerDefaultMasks();
  await gpuRenderer.initializeGpuRenderer();
  const red = await imageFile(800, 400, (context) => {
    context.fillStyle = 'red';
    context.fillRect(0, 0, 800, 400);
  });
  mediaAssets = [mediaAsset('red', red)];
});

/** A red picture that fills the canvas; outlines are blue. */
const masked = (type: MaskType, params: StoredMaskParams) =>
  clip(
    'image',
    [0, 2],
    {},
    { mediaId: 'red', masks: [{ id: 'mask', type, params: { strokeColor: '#0000ff', ...params } }] },
  );

async function draw(element: TrackElement, { scale = 1, seconds = 0 } = {}) {
  const [width, height] = [CANVAS.width * scale, CANVAS.height * scale];
  const background = { type: 'color', color: '#000000' } as const;
  const node = buildScene({
    canvasSize: CANVAS,
    tracks: sceneTracks([element]),
    mediaAssets,
    duration: 0,
    background,
  });
  const targetCanvas = new OffscreenCanvas(width, height);
  const renderer = new CanvasRenderer({ width, height, fps: { numerator: 30, denominator: 1 } });
  await renderer.renderToCanvas({ node, time: seconds * TICKS_PER_SECOND, targetCanvas });
  const { data } = targetCanvas.getContext('2d')?.getImageData(0, 0, width, height) ?? { data: [] };
  const at = (x: number, y: number) => [...data.slice(4 * (y * width + x), 4 * (y * width + x) + 3)];
  const nameAt = (x: number, y: number) => {
    const [red = 0, , blue = 0] = at(x, y);
    return blue > 128 ? 'outline' : red > 128 ? 'shown' : 'hidden';
  };
  return { data, at, nameAt };
}

const corners = (...flat: number[]) =>
  Array.from({ length: flat.length / 2 }, (_, index) => {
    const [x = 0, y = 0] = flat.slice(2 * index);
    return { id: `${index}`, x, y, inX: 0, inY: 0, outX: 0, outY: 0 };
  });
const pen = { path: corners(-0.25, -0.25, 0.25, -0.25, 0.25, 0.25), closed: true };
/** From 200 to 600, and from 100 to 300. */
const half = { width: 0.5, height: 0.5 };
const outlined = (strokeAlign: string) => ({ strokeWidth: 20, strokeAlign });

type Spots = Partial<Record<'shown' | 'hidden' | 'outline', [x: number, y: number][]>>;

test.each<[MaskType, StoredMaskParams, Spots]>([
  [
    'rectangle',
    half,
    {
      shown: [[202, 102]],
      hidden: [
        [197, 200],
        [400, 303],
      ],
    },
  ],
  ['rectangle', { ...half, inverted: true }, { shown: [[197, 200]], hidden: [[202, 102]] }],
  ['rectangle', { ...half, rotation: 90, centerX: 0.25 }, { shown: [[503, 5]], hidden: [[497, 200]] }],
  [
    'rectangle',
    { ...half, ...outlined('inside') },
    { hidden: [[198, 200]], outline: [[218, 200]], shown: [[222, 200]] },
  ],
  [
    'ellipse',
    { ...half, ...outlined('outside') },
    {
      hidden: [
        [177, 200],
        [210, 110],
      ],
      outline: [
        [182, 200],
        [400, 318],
      ],
      shown: [[202, 200]],
    },
  ],
  [
    'diamond',
    half,
    {
      shown: [
        [305, 152],
        [590, 200],
      ],
      hidden: [[295, 148]],
    },
  ],
  [
    'heart',
    half,
    {
      shown: [
        [400, 158],
        [400, 265],
        [340, 135],
      ],
      hidden: [
        [400, 140],
        [400, 278],
      ],
    },
  ],
  [
    'star',
    half,
    {
      shown: [
        [400, 110],
        [400, 242],
      ],
      hidden: [
        [400, 250],
        [330, 130],
      ],
    },
  ],
  [
    'cinematic-bars',
    half,
    {
      shown: [
        [1, 102],
        [798, 297],
      ],
      hidden: [[400, 97]],
    },
  ],
  [
    'split',
    { rotation: 90, ...outlined('inside') },
    {
      shown: [[5, 212]],
      outline: [
        [5, 192],
        [795, 208],
      ],
      hidden: [[400, 188]],
    },
  ],
  [
    'rectangle',
    { ...half, centerY: -0.3 },
    {
      shown: [
        [400, 2],
        [400, 177],
      ],
      hidden: [[400, 183]],
    },
  ],
  ['freeform', pen, { shown: [[590, 110]], hidden: [[300, 200]] }],
  [
    'freeform',
    { ...pen, ...outlined('inside') },
    { hidden: [[400, 97]], outline: [[400, 107]], shown: [[400, 113]] },
  ],
  [
    'freeform',
    { ...pen, ...outlined('outside') },
    { hidden: [[400, 87]], outline: [[400, 93]], shown: [[400, 103]] },
  ],
  [
    'freeform',
    { ...pen, closed: false, strokeWidth: 20 },
    {
      shown: [
        [5, 5],
        [400, 100],
      ],
    },
  ],
  ['text', { content: '█', fontSize: 45, centerX: 0.25 }, { shown: [[600, 200]], hidden: [[400, 200]] }],
  [
    'text',
    { content: '█\n█', fontSize: 20, lineHeight: 2, strokeWidth: 100, strokeAlign: 'inside' },
    {
      outline: [
        [400, 111],
        [400, 289],
      ],
      hidden: [[400, 200]],
    },
  ],
  ['text', { content: '   ', inverted: false }, { shown: [[5, 5]] }],
])('%s %j', async (type, params, spots) => {
  const { nameAt } = await draw(masked(type, params));
  for (const [name, places] of Object.entries(spots)) {
    for (const [x, y] of places) expect(nameAt(x, y), `at ${x}, ${y}`).toBe(name);
  }
});

test.each<[MaskType, number]>([
  ['heart', 200],
  ['rectangle', 40],
  ['split', 200],
  ['text', 10],
])('%s with feather %i and an outline is the same picture at half the size', async (type, feather) => {
  const element = masked(type, { feather, strokeWidth: 20, rotation: 10, fontSize: 40 });
  const [full, small] = [await draw(element), await draw(element, { scale: 0.5 })];
  let difference = 0;
  for (let y = 0; y < 200; y++) {
    for (let x = 0; x < 400; x++) {
      const four = [0, 1, 2, 3].map((part) => full.at(2 * x + (part % 2), 2 * y + (part >> 1)));
      small.at(x, y).forEach((value, channel) => {
        difference += Math.abs(value - four.reduce((sum, color) => sum + (color[channel] ?? 0), 0) / 4);
      });
    }
  }
  expect(difference / (400 * 200 * 3)).toBeLessThan(0.6);
});

test('a soft edge is half clear on the line and falls off evenly', async () => {
  const { at } = await draw(masked('rectangle', { width: 0.5, height: 3, feather: 200 }));
  const reds = [20, 142, 200, 258, 400].map((x) => at(x, 200)[0] ?? 0);
  expect(reds.map((red, index) => Math.abs(red - ([0, 41, 128, 215, 255][index] ?? 0)) <= 4)).not.toContain(
    false,
  );
});

test('a mask moves along with its clip', async () => {
  const keys = [key(0, 0), key(TICKS_PER_SECOND, 200)];
  const moving = { ...masked('rectangle', half), animations: { 'transform.positionX': { keys } } };
  const names = [];
  for (const seconds of [0, 1]) {
    const { nameAt } = await draw(moving, { seconds });
    names.push([300, 500, 700].map((x) => nameAt(x, 200)));
  }
  expect(names).toEqual([
    ['shown', 'shown', 'hidden'],
    ['hidden', 'shown', 'shown'],
  ]);
});

test('a mask that did not change is not drawn again', async () => {
  const element = masked('ellipse', { feather: 200 });
  await draw(element);
  const fill = vi.spyOn(OffscreenCanvasRenderingContext2D.prototype, 'fill');
  await draw(element, { seconds: 1 });
  expect(fill).not.toHaveBeenCalled();
  fill.mockRestore();
});

test('Korean letters are in their own font from the first frame on', async () => {
  const letters = (fontFamily: string) => masked('text', { content: '여행', fontFamily, fontSize: 40 });
  const first = await draw(letters('Pretendard'));
  await document.fonts.load('16px Pretendard', '여행');
  const fallback = await draw(letters('No such font'));
  const later = await draw(letters('Pretendard'), { seconds: 1 });
  const isLikeFirst = ({ data }: typeof first) =>
    Array.from(data).every((value, index) => value === first.data[index]);
  expect([isLikeFirst(later), isLikeFirst(fallback)]).toEqual([true, false]);
});
