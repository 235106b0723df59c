import { beforeAll, describe, expect, it } from 'vitest';
import { key } from '../../testing/keyframes.ts';
import { filmFile, readNumber } from '../../testing/media.ts';
import { clip, imageFile, mediaAsset, sceneTracks } from '../../testing/scenes.ts';
import { registerDefaultGraphics } from '../model/graphics/registry.ts';
import { registerDefaultMasks } from '../model/masks/default-masks.ts';
import type { MediaAsset, ProjectBackground, SceneTracks } from '../model/project/types.ts';
import { loadFonts } from '../model/text/fonts.ts';
import { TICKS_PER_SECOND } from '../model/time/media-time.ts';
import { CanvasRenderer } from './canvas-renderer.ts';
import { buildScene, type SceneInput } from './scene/build-scene.ts';

const SIZE = { width: 320, height: 180 };
const FPS = 25;
let mediaAssets: MediaAsset[];

const solid = (width: number, height: number, color: string) =>
  imageFile(width, height, (context) => {
    context.fillStyle = color;
    context.fillRect(0, 0, width, height);
  });

beforeAll(async () => {
  registerDefaultGraphics();
  registerDefaultMasks();
  mediaAssets = [
    mediaAsset('film', await filmFile({ frames: 100, fps: FPS, ...SIZE })),
    mediaAsset('red', await solid(320, 180, '#ff0000')),
    mediaAsset('lime', await solid(320, 180, '#00ff00')),
    mediaAsset('square', await solid(100, 100, '#0000ff')),
    mediaAsset(
      'stripes',
      await imageFile(320, 180, (context) => {
        context.fillRect(0, 0, 320, 180);
        context.fillStyle = '#ffffff';
        for (let x = 0; x < 320; x += 16) context.fillRect(x, 0, 8, 180);
      }),
    ),
    mediaAsset('frame', await imageFile(320, 180, (context) => context.fillRect(80, 0, 160, 180))),
    mediaAsset('broken', new File(['no picture'], 'broken.png', { type: 'image/png' })),
  ];
  await loadFonts({ families: ['Pretendard'] });
});

const black: ProjectBackground = { type: 'color', color: '#000000' };
const into = (type: string, seconds = 1) => ({
  transitionOut: { type, duration: seconds * TICKS_PER_SECOND },
});

/** Draws a scene at a time in seconds. */
function draw(tracks: SceneTracks, more: Partial<SceneInput> & { size?: typeof SIZE } = {}) {
  const { size = SIZE, ...options } = more;
  const node = buildScene({
    canvasSize: SIZE,
    tracks,
    mediaAssets,
    duration: 0,
    background: black,
    ...options,
  });
  const renderer = new CanvasRenderer({ ...size, fps: { numerator: FPS, denominator: 1 } });
  return async (seconds: number) => {
    const targetCanvas = new OffscreenCanvas(size.width, size.height);
    await renderer.renderToCanvas({ node, time: Math.round(seconds * TICKS_PER_SECOND), targetCanvas });
    const context = targetCanvas.getContext('2d');
    const { data } = context?.getImageData(0, 0, size.width, size.height) ?? { data: [] };
    return {
      data,
      canvas: targetCanvas,
      problems: node.problems,
      at: (x: number, y: number) => [...data.slice(4 * (y * size.width + x), 4 * (y * size.width + x) + 3)],
    };
  };
}
const near = (...color: number[]) =>
  color.map((value) => expect.toSatisfy((found: number) => Math.abs(found - value) <= 3, `about ${value}`));

const averageDifference = (a: ArrayLike<number>, b: ArrayLike<number>) =>
  Array.from(a).reduce((sum, value, index) => sum + Math.abs(value - (b[index] ?? 0)), 0) / a.length;

const HALF_CLEAR = { mediaId: 'lime', params: { opacity: 0.5 } };
const onItsSide = (scale: number) => ({
  mediaId: 'lime',
  params: { 'transform.rotate': 90, 'transform.scaleX': scale, 'transform.scaleY': scale },
});
const keyed = (path: string, ...values: number[]) => ({
  mediaId: 'lime',
  animations: { [path]: { keys: values.map((value, second) => key(second * TICKS_PER_SECOND, value)) } },
});

describe('a transition', () => {
  const cut = (type: string, params = {}) =>
    draw(
      sceneTracks([
        clip('image', [0, 4], params, { mediaId: 'red', ...into(type) }),
        clip('image', [4, 8], params, { mediaId: 'lime' }),
      ]),
    );

  it.each([
    ['dissolve', [128, 128, 0], [128, 128, 0]],
    ['fade-to-black', [0, 0, 0], [0, 0, 0]],
    ['additive-dissolve', [128, 128, 0], [128, 128, 0]],
    ['wipe-left-right', [0, 255, 0], [255, 0, 0]],
    ['wipe-right-left', [255, 0, 0], [0, 255, 0]],
    ['slide-left', [255, 0, 0], [0, 255, 0]],
    ['slide-right', [0, 255, 0], [255, 0, 0]],
  ])('%s shows both sides at the cut', async (type, left, right) => {
    const frame = await cut(type)(4);
    expect(frame.at(80, 90)).toEqual(near(...left));
    expect(frame.at(240, 90)).toEqual(near(...right));
  });

  it.each([
    ['turned', { 'transform.rotate': 180 }],
    ['mirrored', { 'transform.flipX': true }],
  ])('wipes %s clips of one shape along themselves, from the side it names', async (_name, params) => {
    const frame = await cut('wipe-left-right', { ...params, 'transform.scaleX': 0.5 })(3.75);
    expect([frame.at(100, 90), frame.at(140, 90)]).toEqual([near(0, 255, 0), near(255, 0, 0)]);
  });

  it.each([
    ['turned', {}, { 'transform.rotate': 2 }],
    [
      'that also reaches beyond the canvas',
      { 'transform.scaleX': 1.5, 'transform.scaleY': 0.5 },
      { 'transform.scaleX': 1.2, 'transform.scaleY': 0.5 },
    ],
  ])('leaves what lies around a growing clip %s', async (_name, before, after) => {
    const elements = [
      clip('image', [0, 4], before, { mediaId: 'red', ...into('zoom') }),
      clip('image', [4, 8], after, { mediaId: 'lime' }),
    ];
    expect((await draw(sceneTracks(elements))(3.6)).at(5, 90)).toEqual(near(255, 0, 0));
  });

  it('fades what a clip of another shape leaves bare, and the blurred backdrops with it', async () => {
    const elements = [
      clip('image', [0, 4], { 'transform.scaleY': 0.5 }, { mediaId: 'red', ...into('dissolve') }),
      clip('image', [4, 8], {}, { mediaId: 'square' }),
    ];
    const onBlack = draw(sceneTracks(elements));
    const colors = [];
    for (const seconds of [3.4, 4, 4.4, 4.5]) colors.push((await onBlack(seconds)).at(20, 90));
    expect(colors).toEqual([near(255, 0, 0), near(128, 0, 0), near(26, 0, 0), near(0, 0, 0)]);
    const middle = await onBlack(4);
    expect([middle.at(160, 90), middle.at(160, 20)]).toEqual([near(128, 0, 128), near(0, 0, 128)]);
    const onBlur = draw(sceneTracks(elements), { background: { type: 'blur', blurIntensity: 1 } });
    expect((await onBlur(4)).at(20, 20)).toEqual(near(128, 0, 128));
    const [red] = elements;
    const clear = [red, clip('image', [4, 8], {}, { mediaId: 'frame' })] as typeof elements;
    const onClear = draw(sceneTracks(clear), { background: { type: 'blur', blurIntensity: 1 } });
    expect((await onClear(4.499)).at(20, 20)).toEqual(near(0, 0, 0));
  });

  it.each([
    ['wipes the whole frame', 'wipe-left-right', {}, [0, 0, 0], [255, 0, 0]],
    ['wipes all around a clip on its side', 'wipe-left-right', onItsSide(1), [0, 0, 0], [255, 0, 0]],
    ['wipes a clip on its side as named', 'wipe-left-right', onItsSide(2), [0, 255, 0], [255, 0, 0]],
    [
      'wipes a clip as named that keys turn back',
      'wipe-left-right',
      { ...keyed('transform.rotate', 0), params: { 'transform.rotate': 180 } },
      [0, 255, 0],
      [255, 0, 0],
    ],
    ['fades what a clip on its side leaves bare', 'zoom', onItsSide(1), [128, 0, 0], [128, 0, 0]],
    [
      'fades what a mask leaves bare',
      'dissolve',
      { masks: [{ id: 'circle', type: 'ellipse', params: {} }] },
      [128, 0, 0],
      [128, 0, 0],
    ],
    ['fades what shows through a clip', 'dissolve', HALF_CLEAR, [128, 64, 0], [128, 64, 0]],
    ['fades what shows through a picture', 'dissolve', { mediaId: 'frame' }, [128, 0, 0], [128, 0, 0]],
    ['fades what keys let through', 'dissolve', keyed('opacity', 0.5), [128, 64, 0], [128, 64, 0]],
    ['fades what keys leave bare', 'dissolve', keyed('transform.scaleX', 0.5), [128, 0, 0], [128, 0, 0]],
    ['waits for an entrance', 'dissolve', keyed('opacity', 0, 1, 1, 0), [255, 0, 0], [255, 0, 0]],
    ['wipes what shows through a clip', 'wipe-left-right', HALF_CLEAR, [0, 128, 0], [255, 0, 0]],
    ['leaves what lies around a clear clip', 'zoom', HALF_CLEAR, [255, 0, 0], [255, 0, 0]],
  ])('%s', async (_name, type, fields, left, right) => {
    const render = draw(
      sceneTracks([
        clip('image', [0, 4], {}, { mediaId: 'red', ...into(type) }),
        clip('image', [4, 8], {}, { mediaId: 'square', ...fields }),
      ]),
    );
    const frame = await render(4);
    expect([frame.at(20, 90), frame.at(300, 90)]).toEqual([near(...left), near(...right)]);
  });

  it('leaves the keys of the clip after it at their times', async () => {
    const keys = [key(0, 1), key(TICKS_PER_SECOND, 0)];
    const render = draw(
      sceneTracks([
        clip('image', [0, 4], {}, { mediaId: 'red', ...into('dissolve') }),
        clip('image', [4, 8], {}, { mediaId: 'lime', animations: { opacity: { keys } } }),
      ]),
    );
    expect((await render(4.75)).at(160, 90)).toEqual(near(0, 64, 0));
  });

  it('shows the film that the clip would have shown, forwards and backwards', async () => {
    const film = (from: number, to: number, more: object) =>
      clip('video', [from, to], {}, { mediaId: 'film', sourceDuration: 4 * TICKS_PER_SECOND, ...more });
    const second = TICKS_PER_SECOND;
    const trims = { trimStart: second, trimEnd: 2 * second };
    const numberAt = async (reversed: boolean, seconds: number) => {
      const above = [
        film(1, 2, { ...trims, ...into('fade-to-black'), reversed }),
        clip('image', [2, 4], {}, { mediaId: 'red' }),
      ];
      return readNumber((await draw(sceneTracks(above))(seconds)).canvas);
    };
    expect(await numberAt(false, 1.2)).toBe(1.2 * FPS);
    expect(await numberAt(true, 1.2)).toBe(1.8 * FPS - 1);
  });
});

it('shows of a reversed film the frames between its trims, and none that is cut off', async () => {
  const trims = { trimStart: TICKS_PER_SECOND, trimEnd: 2 * TICKS_PER_SECOND };
  const render = draw(
    sceneTracks([clip('video', [0, 1], {}, { mediaId: 'film', reversed: true, ...trims })]),
  );
  expect(readNumber((await render(0)).canvas)).toBe(2 * FPS - 1);
  expect(readNumber((await render(1 - 1 / FPS)).canvas)).toBe(FPS);
});

it('shows each of several graded films at its own frame', async () => {
  const graded = { 'color.enabled': true, 'color.exposure': 0.1 };
  const strip = (index: number, from: number, fields: object) => [
    clip(
      'video',
      [from, 4],
      { ...graded, 'transform.scaleY': 0.25, 'transform.positionY': 45 * index - 67.5 },
      { id: `${index}`, mediaId: 'film', ...fields },
    ),
  ];
  const fast = { retime: { rate: 2, maintainPitch: true } };
  const render = draw(
    sceneTracks(
      strip(0, 0, {}),
      strip(1, 1, fast),
      strip(2, 1, { trimStart: 2 * TICKS_PER_SECOND }),
      strip(3, 1, { ...fast, trimStart: TICKS_PER_SECOND }),
    ),
  );
  const numbersAt = async (seconds: number) => {
    const { canvas } = await render(seconds);
    return [0, 1, 2, 3].map((index) => {
      const alone = new OffscreenCanvas(SIZE.width, 45);
      alone.getContext('2d')?.drawImage(canvas, 0, -45 * index);
      return readNumber(alone);
    });
  };
  for (let frame = 0; frame < 20; frame++) {
    expect(await numbersAt(1 + frame / FPS)).toEqual([25 + frame, 2 * frame, 50 + frame, 25 + 2 * frame]);
  }
});

it('follows the keys of a shape', async () => {
  const keys = [key(0, 0), key(TICKS_PER_SECOND, 200)];
  const params = { fill: '#0000ff', stroke: '#ff0000' };
  const fields = { definitionId: 'rectangle', animations: { 'params.strokeWidth': { keys } } };
  const render = draw(sceneTracks([clip('graphic', [1, 3], params, fields)]));
  const colors = [];
  for (const seconds of [1, 2]) colors.push((await render(seconds)).at(90, 90));
  expect(colors).toEqual([
    [0, 0, 255],
    [255, 0, 0],
  ]);
});

describe('a frame', () => {
  it('is the same picture at any size', async () => {
    const canvasSize = { width: 1920, height: 1080 };
    const title = {
      content: '제목',
      fontFamily: 'Pretendard',
      fontSize: 20,
      'shadow.enabled': true,
      'transform.positionY': -200,
    };
    const tracks = sceneTracks(
      [
        clip(
          'image',
          [0, 1],
          { 'transform.positionX': 300, 'transform.scaleX': 0.5, 'transform.scaleY': 0.5 },
          { mediaId: 'square' },
        ),
      ],
      [clip('text', [0, 1], title)],
    );
    const full = await draw(tracks, { canvasSize, size: canvasSize })(0);
    const half = await draw(tracks, { canvasSize, size: { width: 960, height: 540 } })(0);
    const halved = new OffscreenCanvas(960, 540).getContext('2d');
    if (!halved) throw new Error('no context');
    halved.drawImage(full.canvas, 0, 0, 960, 540);
    expect(half.at(480 + 150, 270)).toEqual([0, 0, 255]);
    expect(averageDifference(half.data, halved.getImageData(0, 0, 960, 540).data)).toBeLessThan(0.3);
  });

  it('fills a size that had to be rounded to its last pixel', async () => {
    const canvasSize = { width: 1920, height: 1080 };
    const frame = await draw(sceneTracks([clip('image', [0, 1], {}, { mediaId: 'red' })]), {
      canvasSize,
      size: { width: 854, height: 480 },
    })(0);
    expect([frame.at(0, 240), frame.at(853, 240)]).toEqual([
      [255, 0, 0],
      [255, 0, 0],
    ]);
  });

  it('has the right film picture behind the clip from the first frame on', async () => {
    const film = clip('video', [0, 4], { 'transform.scaleY': 0.1 }, { mediaId: 'film' });
    const render = draw(sceneTracks([film]), { background: { type: 'blur', blurIntensity: 1 } });
    for (const seconds of [1, 3, 0]) expect(readNumber((await render(seconds)).canvas)).toBe(seconds * FPS);
  });

  it.each([
    ['a still', { freezeSourceTime: 2 * TICKS_PER_SECOND }, [50, 50]],
    ['a reversed film', { reversed: true }, [74, 24]],
  ])('has the frame that %s shows behind it', async (_name, fields, frames) => {
    const film = clip('video', [0, 4], { 'transform.scaleY': 0.1 }, { mediaId: 'film', ...fields });
    const render = draw(sceneTracks([film]), { background: { type: 'blur', blurIntensity: 1 } });
    expect([readNumber((await render(1)).canvas), readNumber((await render(3)).canvas)]).toEqual(frames);
  });

  it.each([
    ['a whole clip', {}, [84, 236], [68, 244]],
    ['a cropped clip', { 'crop.left': 0.4, 'crop.right': 0.2 }, [164, 220], [148, 228]],
  ])('hides behind %s what its mosaic hides', async (_name, crop, hidden, shown) => {
    const params = { 'transform.scaleY': 0.1, 'mosaic.enabled': true, ...crop };
    const tracks = sceneTracks([clip('image', [0, 1], params, { mediaId: 'stripes' })]);
    const { at } = await draw(tracks, { background: { type: 'blur', blurIntensity: 1 } })(0);
    const isGrey = (x: number) => at(x, 60).every((value) => Math.abs(value - 128) < 16);
    expect([hidden.filter(isGrey), shown.filter(isGrey)]).toEqual([hidden, []]);
  });

  it('draws a Korean title in its own font at once', async () => {
    const text = { content: '뷁쀍 햏햏', fontFamily: 'Pretendard', fontSize: 20 };
    const render = draw(sceneTracks([], [clip('text', [0, 2], text)]));
    const first = await render(0);
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect((await render(1)).data).toEqual(first.data);
  });

  it('shows what a crop leaves', async () => {
    const cropped = clip('image', [0, 1], { 'crop.left': 0.45, 'crop.right': 0.45 }, { mediaId: 'red' });
    const frame = await draw(sceneTracks([cropped]))(0);
    expect([frame.at(160, 5), frame.at(100, 90)]).toEqual([
      [255, 0, 0],
      [0, 0, 0],
    ]);
  });
});

describe('a picture that cannot be loaded', () => {
  const tracks = sceneTracks(
    [clip('image', [0, 4], {}, { mediaId: 'red' })],
    [
      clip('image', [1, 2], {}, { mediaId: 'broken' }),
      clip('sticker', [2, 3], {}, { stickerId: 'emoji:smile' }),
    ],
  );

  it('is left out of the preview, which says so as long as the clip lasts', async () => {
    const render = draw(tracks, { isPreview: true });
    expect((await render(0.5)).problems).toEqual([]);
    const frame = await render(1);
    expect(frame.at(160, 90)).toEqual([255, 0, 0]);
    expect(frame.problems).toEqual(['"image 1" 클립을 그릴 수 없어요. (Image load failed)']);
    expect((await render(2)).at(160, 90)).toEqual([255, 0, 0]);
    expect((await render(3)).problems).toEqual([]);
  });

  it('fails an export where it should be seen, and names the clip', async () => {
    const render = draw(tracks);
    expect((await render(0.5)).at(160, 90)).toEqual([255, 0, 0]);
    await expect(render(1)).rejects.toThrow('"image 1" 클립을 그릴 수 없어요. (Image load failed)');
    await expect(render(2)).rejects.toThrow('"sticker 2"');
  });
});
