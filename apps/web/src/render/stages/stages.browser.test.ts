/*
 * Checks what the picture stages do to pixels, first on small pictures made in memory, then
 * through whole scenes with generated photos and films. The direct tests read a clip's stages, run
 * them on a picture and look up single pixels of the result. The scene tests build a node tree,
 * render it, and read both the canvas and the picture that was resolved for the clip. Where a
 * result should be reused, the tests compare object identity instead of colours.
 */
import { beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest';
import { randomNumbers } from '../../../testing/editor.ts';
import { INVERTING_CUBE } from '../../../testing/luts.ts';
import { filmFile } from '../../../testing/media.ts';
import { clip, imageFile, mediaAsset, sceneTracks } from '../../../testing/scenes.ts';
import type { Pixels, Size } from '../../core/index.ts';
import { canvasOfPixels, isPixels, toDrawable } from '../../core/pixels.ts';
import { createCanvasSurface } from '../../lib/canvas-surface.ts';
import { buildEffectParamPath } from '../../model/animation/paths.ts';
import { registerDefaultEffects } from '../../model/effects/registry.ts';
import type { ImageElement, TrackElement } from '../../model/elements/types.ts';
import type { ElementParams } from '../../model/params/types.ts';
import type { MediaAsset } from '../../model/project/types.ts';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import { IndexedDBAdapter } from '../../storage/indexed-db.ts';
import { CanvasRenderer } from '../canvas-renderer.ts';
import type { ClipPicture } from '../picture.ts';
import { buildScene } from '../scene/build-scene.ts';
import type { ImageNode } from '../scene/nodes.ts';
import { readPictureStages, runPictureStages } from './picture-stages.ts';
import { getStage } from './steps.ts';

beforeAll(registerDefaultEffects);

const effect = (name: string, params: ElementParams = {}) => ({
  id: name,
  type: `tavo-${name}`,
  params,
  enabled: true,
});
const image = (params: ElementParams, fields = {}) => clip('image', [0, 5], params, fields) as ImageElement;
/**
 * Gives one matcher per channel, so the list can stand inside toEqual, where a plain number would
 * have to match exactly.
 */
const near = (color: readonly number[], by = 1) =>
  color.map((value) => expect.toSatisfy((found: number) => Math.abs(found - value) <= by, `about ${value}`));

/**
 * A channel that the colour leaves out falls back to black or, for the fourth, to 255: three
 * numbers make an opaque pixel.
 */
function pictureOf({ width, height }: Size, colorAt: (x: number, y: number) => readonly number[]) {
  const data = new Uint8Array(4 * width * height);
  for (let at = 0; at < width * height; at++)
    data.set(
      [0, 0, 0, 255].map((value, channel) => colorAt(at % width, Math.floor(at / width))[channel] ?? value),
      4 * at,
    );
  return { source: { data, width, height, hasAlpha: true }, width, height };
}

/**
 * Stages may hand back raw bytes or something drawable. A drawable goes through a canvas, whose
 * premultiplied storage can shift the colours of half-transparent pixels a little.
 */
function bytesOf({ source, width, height }: ClipPicture): ArrayLike<number> {
  if (isPixels(source)) return source.data;
  const { context } = createCanvasSurface({ width, height });
  context.drawImage(toDrawable(source), 0, 0);
  return context.getImageData(0, 0, width, height).data;
}

function pixelReader(picture: ClipPicture) {
  const bytes = bytesOf(picture);
  return (x: number, y: number) =>
    [0, 1, 2, 3].map((channel) => bytes[4 * (y * picture.width + x) + channel] as number);
}

/**
 * Takes seconds for convenience; the stages themselves count in ticks.
 */
const run = (picture: ClipPicture, element: ImageElement, seconds = 0, shownSize?: Size) =>
  runPictureStages({
    picture,
    stages: readPictureStages(element),
    moment: { localTime: seconds * TICKS_PER_SECOND, animations: element.animations },
    shownSize,
  });

/**
 * The middle of a plain 3 by 3 picture is read, so a filter that looks at the neighbours finds the
 * same colour there.
 */
const changed = async (color: readonly number[], element: ImageElement) =>
  pixelReader(
    await run(
      pictureOf({ width: 3, height: 3 }, () => color),
      element,
    ),
  )(1, 1);

describe('a pixel', () => {
  // Keying lowers alpha and may pull green down, as from 180 to 134, but leaves a fully
  // transparent pixel as it was. With similarity and smoothness at 0, one step of red is enough to
  // escape the key. The text 'true' does not switch the key on.
  it.each<[ElementParams, number[], number[]]>([
    [{}, [16, 190, 112, 255], [16, 190, 112, 0]],
    [{}, [72, 180, 104, 255], [72, 134, 104, 124]],
    [{}, [100, 180, 100, 255], [100, 140, 100, 255]],
    [{}, [100, 180, 100, 0], [100, 180, 100, 0]],
    [
      { 'chroma.color': '0000FF', 'chroma.similarity': 0, 'chroma.smoothness': 0 },
      [0, 0, 255, 255],
      [0, 0, 255, 0],
    ],
    [
      { 'chroma.color': '0000FF', 'chroma.similarity': 0, 'chroma.smoothness': 0 },
      [1, 0, 255, 255],
      [1, 0, 255, 255],
    ],
    // The key comes after the grade.
    [{ 'color.enabled': true, 'color.saturation': 0 }, [16, 190, 112, 255], [148, 148, 148, 255]],
    [{ 'chroma.enabled': 'true' }, [16, 190, 112, 255], [16, 190, 112, 255]],
  ])('keyed with %j goes from %j to %j', async (params, from, to) =>
    expect(await changed(from, image({ 'chroma.enabled': true, ...params }))).toEqual(to),
  );

  // The grey of (200, 100, 50) is 0.2126 * 200 + 0.7152 * 100 + 0.0722 * 50, about 118. Tinted
  // from blue to red that is (118, 0, 137), and half of it with half of the source gives (159, 50,
  // 94); the alpha in the colour plays no part. Colours without a # are not taken, and an amount
  // that is no number leaves the effect at full strength.
  it.each<[string, ElementParams, number[]]>([
    ['invert', {}, [55, 155, 205]],
    ['invert', { blend: 50 }, [128, 128, 128]],
    ['grayscale', { amount: 'much' }, [118, 118, 118]],
    ['sepia', {}, [140, 124, 103]],
    ['tint', { black: '#00f', white: '#ff000080', amount: 50 }, [159, 50, 94]],
    ['tint', { black: '0000ff', white: 'ff0000' }, [118, 118, 118]],
    ['posterize', { levels: 2.4 }, [255, 0, 0]],
    ['color-pass', { color: '#c86432' }, [200, 100, 50]],
    ['color-pass', { color: '#c86432', reverse: true }, [118, 118, 118]],
    ['color-pass', { color: '#ff0000' }, [144, 112, 96]],
    ['strobe', { color: '#0000ff', blend: 50 }, [100, 50, 152]],
  ])('(200, 100, 50) under %s %j becomes %j', async (name, params, color) =>
    expect(await changed([200, 100, 50], image({}, { effects: [effect(name, params)] }))).toEqual(
      near([...color, 255]),
    ),
  );

  // 9 inverts to 246, the strobe covers that with red, and the last invert turns red into cyan.
  // Had the strobe come last, the pixel would be red; had the sepia run, it would not be pure
  // cyan.
  it('goes through the effects in their order, past those that are off', async () => {
    const effects = [
      effect('invert'),
      effect('strobe', { color: '#ff0000' }),
      { ...effect('sepia'), enabled: false },
      effect('invert'),
    ];
    expect(await changed([9, 9, 9], image({}, { effects }))).toEqual([0, 255, 255, 255]);
  });
});

describe('a drawn effect', () => {
  // Red tells the column and green twice the row, so a found colour names the place it was taken
  // from. The largest value is 2 * 107 = 214, which still fits a byte.
  const ramp = pictureOf({ width: 200, height: 108 }, (x, y) => [x, 2 * y, 200 - x]);
  // Mirrored column 189 shows column 199 - 189 = 10. The split takes red from 10 columns to the
  // left and blue from 10 to the right. Magnified four times, the middle of column 116 lies 16.5
  // from the centre and shows what lies 4.125 from it: red 103.6, rounded to 104. At column 150
  // the lens no longer reaches.
  it.each<[string, ElementParams, [number, number], number[]]>([
    ['mirror', {}, [189, 5], [10, 10, 190, 255]],
    ['mirror', { side: 'bottom' }, [20, 7], [20, 200, 180, 255]],
    ['mirror', { center: 0 }, [50, 5], [50, 10, 150, 255]],
    ['rounded', { radius: 50 }, [10, 10], [0, 0, 0, 0]],
    ['rounded', { borderWidth: 60, borderColor: '#00ff00' }, [100, 5], [0, 255, 0, 255]],
    ['rounded', { borderWidth: 60 }, [100, 6], [100, 12, 100, 255]],
    ['rgb-split', { amount: 100 }, [50, 5], [40, 10, 140, 255]],
    ['magnify', { zoom: 400 }, [116, 54], [104, 107, 96, 255]],
    ['magnify', {}, [150, 54], [150, 108, 50, 255]],
  ])('%s %j shows at %j the colour %j', async (name, params, [x, y], color) =>
    expect(pixelReader(await run(ramp, image({}, { effects: [effect(name, params)] })))(x, y)).toEqual(
      near(color),
    ),
  );

  // The figure ends at column 30 and the split shifts by about 3 columns. Column 2 therefore gets
  // no red and column 27 no blue. At column 32 red arrives alone: 200 at alpha 128 is about 100
  // when premultiplied, and reads back as 255 at alpha 100. The glow row lists three channels, so
  // its alpha is not compared.
  it.each([
    ['glow', 31, [255, 153, 51]],
    ['rgb-split', 2, [0, 120, 40, 128]],
    ['rgb-split', 15, [200, 120, 40, 128]],
    ['rgb-split', 27, [200, 120, 0, 128]],
    ['rgb-split', 32, [255, 0, 0, 100]],
    ['rgb-split', 40, [0, 0, 0, 0]],
  ])('%s of a half-transparent figure shows at %i the colour %j', async (name, x, color) => {
    const figure = pictureOf({ width: 60, height: 60 }, (x) => [200, 120, 40, x < 30 ? 128 : 0]);
    const effects = [effect(name, { amount: 90, threshold: 0, intensity: 200 })];
    const found = pixelReader(await run(figure, image({}, { effects })))(x, 30);
    expect(found.slice(0, color.length)).toEqual(near(color, 15));
  });

  // In a plain grey picture blurring changes nothing at the centre, so the rise from 128 to 224
  // comes from the added light alone.
  it('adds a glow more than once', async () => {
    const grey = pictureOf({ width: 60, height: 60 }, () => [128, 128, 128]);
    const glowing = await run(
      grey,
      image({}, { effects: [effect('glow', { threshold: 0, intensity: 150 })] }),
    );
    expect(pixelReader(glowing)(30, 30)).toEqual(near([224, 224, 224, 255], 2));
  });
});

describe('a still picture', () => {
  const picture = pictureOf({ width: 40, height: 40 }, () => [40, 40, 40]);
  const graded = { 'color.enabled': true, 'color.exposure': 1 };

  // The runs start together, so work that is still under way has to be shared too. At 0, 1.05 and
  // 2 seconds the strobe is lit, at 0.5 and 1.1 it is dark.
  it('is worked on once, also while it flashes', async () => {
    const times = [0, 0.5, 1.05, 1.1, 2];
    const [lit, dark, ...later] = await Promise.all(
      times.map((time) => run(picture, image(graded, { effects: [effect('strobe')] }), time)),
    );
    expect([lit, dark].map((one) => pixelReader(one as ClipPicture)(0, 0)[0])).toEqual([255, 58]);
    // Identity is what counts here: a picture worked out anew would give false, even with equal
    // pixels.
    expect(later.map((one) => (one === lit ? 'lit' : one === dark && 'dark'))).toEqual([
      'lit',
      'dark',
      'lit',
    ]);
    // A dark strobe leaves just the grade to do, so a clip without the effect gets the very same
    // picture. The small shown size does not lead to a smaller copy.
    expect(await run(picture, image(graded), 0, { width: 4, height: 4 })).toBe(dark);
  });

  // Blend is the share of the source that stays: 0 inverts 40 to 215, and 100 gives 40 back. The
  // effect's own blend is 0, so the value at one second can come from the keys alone.
  it('follows the keys of an effect', async () => {
    const keys = [0, 100].map((value, second) => ({
      id: `${second}`,
      time: second * TICKS_PER_SECOND,
      value,
      segmentToNext: 'linear',
      tangentMode: 'flat',
    }));
    const animations = { [buildEffectParamPath({ effectId: 'invert', paramKey: 'blend' })]: { keys } };
    const element = image({}, { effects: [effect('invert', { blend: 0 })], animations });
    const reds = [0, 1].map(async (time) => pixelReader(await run(picture, element, time))(0, 0)[0]);
    expect(await Promise.all(reds)).toEqual([215, 40]);
  });
});

// The blocks begin at column 100 * 0.9 = 90, so column 89 keeps its transparent blue. Inside,
// colours are weighted by alpha: the blue with alpha 0 adds nothing to the red, while alpha itself
// averages 255 and 0 to 128. Row 1 lies above the area and is unchanged.
it('makes blocks through which nothing of the original shows', async () => {
  const checks = pictureOf({ width: 100, height: 8 }, (x) => (x % 2 ? [0, 0, 255, 0] : [255, 0, 0, 255]));
  const at = pixelReader(await run(checks, image({ 'mosaic.enabled': true, 'mosaic.x': 0.9 })));
  expect([at(89, 3), at(90, 3), at(99, 3), at(90, 1)].join(' ')).toBe(
    '0,0,255,0 255,0,0,128 255,0,0,128 255,0,0,255',
  );
});

// Mosaic, sharpening and the HSL filters look at rows beyond the one they change, so a band that
// got too few neighbouring rows would show here as differing bytes.
it('gives the same picture in bands as in one piece', async () => {
  const size = { width: 1001, height: 203 };
  const random = randomNumbers(3);
  const data = Uint8Array.from({ length: 4 * size.width * size.height }, () => 256 * random());
  const element = image({
    ...{
      'mosaic.enabled': true,
      'mosaic.y': 0.1,
      'mosaic.height': 0.8,
      'mosaic.blockSize': 23,
      'chroma.enabled': true,
    },
    ...{ 'color.enabled': true, 'color.vignetteAmount': -3, 'color.sharpen': 80, 'color.hslOn': true },
    ...{
      'color.hslHueRange': 180,
      'color.hslBlur': 30,
      'color.hslDenoise': 50,
      'color.hslSat': 0,
      'chroma.smoothness': 1,
    },
  });
  // This has to finish before the loop below, which overwrites the same bytes in place. It must
  // also leave them untouched, since the loop starts from them.
  const inBands = bytesOf(await run({ ...size, source: { ...size, data } }, element));
  // For the stages active here the settings serve as the step. One band from row 0 with the height
  // of the picture stands for the work in one piece.
  for (const { stage, settings } of readPictureStages(element).active)
    getStage(stage).apply(
      { ...size, data, top: 0, picture: size, original: size },
      settings,
      () => undefined,
    );
  // Running sums round differently, depending on the row they begin in.
  expect(data.filter((value, at) => value !== inBands[at]).length).toBeLessThan(50);
});

// The canvas object stays the same while its content changes; contentKey is what tells the two
// apart. A result remembered by canvas alone would give the red picture twice, and a green of 0
// both times.
it('works anew on a canvas that shows another picture of its film', async () => {
  const { canvas, context } = createCanvasSurface({ width: 4, height: 4 });
  const greens: unknown[] = [];
  for (const [contentKey, color] of [
    ['0', '#ff0000'],
    ['1', '#00ff00'],
  ] as const) {
    context.fillStyle = color;
    context.fillRect(0, 0, 4, 4);
    const picture = { source: canvas, width: 4, height: 4, contentKey };
    greens.push(pixelReader(await run(picture, image({ 'mosaic.enabled': true })))(2, 2)[1]);
  }
  expect(greens).toEqual([0, 255]);
});

it('filters an enlarged drawing as it does a picture of that size', async () => {
  const random = randomNumbers(5);
  const picture = pictureOf({ width: 64, height: 64 }, () => [
    255 * random(),
    255 * random(),
    255 * random(),
  ]);
  const element = image({
    ...{ 'color.enabled': true, 'color.hslOn': true, 'color.hslHueRange': 180, 'color.hslSat': 0 },
    ...{ 'color.hslDenoise': 100, 'color.hslBlur': 20 },
  });
  // Filter widths must not grow 16 times because the source was 4 pixels wide and the picture is
  // 64. The copied source object keeps the two runs from being taken for one picture.
  const enlarged = { ...picture, source: { ...picture.source }, original: { width: 4, height: 4 } };
  expect(bytesOf(await run(enlarged, element))).toEqual(bytesOf(await run(picture, element)));
});

describe('in a scene', () => {
  const SIZE = { width: 640, height: 360 };
  // The scene keeps its canvas size whatever size is rendered, so a smaller size shows the whole
  // scene scaled down.
  async function draw(
    clips: TrackElement[],
    asset: MediaAsset,
    { size = SIZE, isPreview = false, isDraft = false } = {},
  ) {
    const background = { type: 'color', color: '#0000ff' } as const;
    const node = buildScene({
      canvasSize: SIZE,
      tracks: sceneTracks(clips),
      mediaAssets: [asset],
      duration: 0,
      background,
      isPreview,
    });
    const renderer = new CanvasRenderer({ ...size, fps: { numerator: 30, denominator: 1 } });
    const targetCanvas = new OffscreenCanvas(size.width, size.height);
    await renderer.renderToCanvas({ node, time: 0, targetCanvas, isDraft });
    // The coloured background is child 0, so the clip is child 1. Its picture exists once
    // rendering has resolved the node.
    const picture = (node.children[1] as ImageNode).resolved?.picture as ClipPicture;
    return { at: pixelReader({ source: targetCanvas, ...size }), picture };
  }

  // The look inverts (200, 100, 50) to (55, 155, 205). The input table is stored nowhere, and the
  // clip is drawn without it.
  it('the first frame waits for the table that is only stored yet', async () => {
    const value = { name: 'invert', format: 'cube', text: INVERTING_CUBE, title: '' };
    await new IndexedDBAdapter({ dbName: 'tavo-luts', storeName: 'luts' }).set({ key: 'stored', value });
    const pixels: Pixels = pictureOf(SIZE, () => [200, 100, 50]).source;
    const file = await imageFile(640, 360, (context) => context.drawImage(canvasOfPixels(pixels), 0, 0));
    const params = { 'color.enabled': true, 'color.lookLut': 'lib:stored', 'color.inputLut': 'lib:gone' };
    // Taken before the spy replaces it, so the delayed reading can still call the real method,
    // with the adapter as its this.
    const { getAll } = IndexedDBAdapter.prototype;
    const { promise: isTime, resolve: deliver } = Promise.withResolvers<void>();
    const reading = vi.spyOn(IndexedDBAdapter.prototype, 'getAll');
    reading.mockImplementation(async function (this: IndexedDBAdapter<object>) {
      await isTime;
      return getAll.call(this);
    });
    onTestFinished(() => reading.mockRestore());
    const asset = mediaAsset('a', file);
    // Not awaited, because it cannot end before deliver is called. The second drawing needs no
    // table and has to finish in the meantime; if it queued behind the first, the test would hang.
    const drawing = draw([image(params, { mediaId: 'a' })], asset);
    // On the same way, and begun later.
    await draw([image({ 'color.enabled': true, 'color.exposure': 1 }, { mediaId: 'a' })], asset);
    deliver();
    const { at } = await drawing;
    expect(at(300, 200)).toEqual(near([55, 155, 205, 255]));
  });

  // The gradient fills the middle 2,016 columns, which are 2016 / 126 = 16 blocks of different
  // greys. On a smaller copy the block has to shrink alike: at a width of 2,016 it would be 63
  // pixels.
  it('a large photo has as many blocks in the preview as in the export', async () => {
    const file = await imageFile(4032, 2268, (context) => {
      const gradient = context.createLinearGradient(1008, 0, 3024, 0);
      gradient.addColorStop(0, '#000');
      gradient.addColorStop(1, '#fff');
      context.fillStyle = gradient;
      context.fillRect(0, 0, 4032, 2268);
    });
    const clips = [image({ 'mosaic.enabled': true, 'mosaic.blockSize': 126 }, { mediaId: 'a' })];
    const asset = mediaAsset('a', file);
    for (const options of [{ isPreview: true, isDraft: true }, { isPreview: true }, {}]) {
      const { picture } = await draw(clips, asset, options);
      const [at, { width, height }] = [pixelReader(picture), picture];
      // Stays two pixels inside the gradient at both ends, so that the flat black and white beside
      // it add no further value. At full width this reads columns 1010 to 3021.
      const row = Array.from(
        { length: width / 2 - 4 },
        (_, x) => at(Math.round(width / 4) + 2 + x, height >> 1)[0],
      );
      expect(new Set(row).size).toBe(16);
    }
  });

  // The crop removes the white stripe and the lowest quarter, leaving 480 by 270, which has the
  // shape of the canvas and fills it. Green is then the left third and is keyed to the blue
  // background; the grey 128 is graded to about 176. A draft is worked on at the 208 pixels shown,
  // otherwise at the 480 of the crop.
  it('a film is cropped, graded and keyed; a draft in the pixels that are shown', async () => {
    const film = await filmFile({
      frames: 2,
      ...SIZE,
      draw: (context) => {
        for (const [index, color] of ['#ffffff', '#10be70', '#808080', '#808080'].entries()) {
          context.fillStyle = color;
          context.fillRect(160 * index, 0, 160, 360);
        }
      },
    });
    const params = {
      'crop.left': 0.25,
      'crop.bottom': 0.25,
      'color.enabled': true,
      'color.exposure': 1,
      'chroma.enabled': true,
    };
    const clips = [clip('video', [0, 1], params, { mediaId: 'a' })];
    const small = { width: 208, height: 117 };
    for (const [isDraft, width] of [
      [true, 208],
      [false, 480],
    ] as const) {
      const { at, picture } = await draw(clips, mediaAsset('a', film), { size: small, isDraft });
      expect(picture.width).toBe(width);
      for (const y of [0, 29, 30, 116]) {
        expect(at(10, y)).toEqual([0, 0, 255, 255]);
        expect(at(207, y)).toEqual(near([176, 176, 176, 255], 4));
      }
    }
  });

  // Film frames are opaque, but this effect makes them transparent in places; treated as opaque
  // still, the corners would hide the blue background.
  it('a film with round corners shows what lies behind them', async () => {
    const film = await filmFile({ frames: 1, ...SIZE });
    const effects = [effect('rounded', { radius: 50 })];
    const { at } = await draw([clip('video', [0, 1], {}, { mediaId: 'a', effects })], mediaAsset('a', film));
    expect([at(2, 2), at(320, 180)]).toEqual([
      [0, 0, 255, 255],
      [0, 0, 0, 255],
    ]);
  });

  // The order names, for top left, top right, bottom left and bottom right, the corner of the
  // stored frame that ends up there. A turn by 90 brings corner 2, the blue one, to the top left.
  it.each([
    [90, [2, 0, 3, 1]],
    [180, [3, 2, 1, 0]],
    [270, [1, 3, 0, 2]],
  ] as const)(
    'a film that is turned by %i degrees stands upright, and the same with a stage',
    async (rotation, order) => {
      const colors = [
        [255, 0, 0],
        [0, 255, 0],
        [0, 0, 255],
        [255, 255, 255],
      ] as const;
      const film = await filmFile({
        frames: 1,
        rotation,
        draw: (context) => {
          for (const [corner, color] of colors.entries()) {
            context.fillStyle = `rgb(${color})`;
            context.fillRect(160 * (corner % 2), 90 * (corner >> 1), 160, 90);
          }
        },
      });
      const cornersWith = async (params: ElementParams) => {
        const { at } = await draw([clip('video', [0, 1], params, { mediaId: 'a' })], mediaAsset('a', film));
        // Turned by 90 or 270, a film of 320 by 180 stands about 202 pixels wide in the middle,
        // from 219 to 421. These columns lie inside it, and on both sides of the centre when the
        // film fills the canvas.
        return [at(230, 5), at(410, 5), at(230, 355), at(410, 355)].flat();
      };
      const corners = await cornersWith({});
      const upright = order.flatMap((corner) => [...colors[corner], 255]);
      expect(corners).toEqual(near(upright, 20));
      // Compared with the film drawn without a stage, so a turn that is left out or done twice on
      // the way through the stages shows up.
      expect(await cornersWith({ 'mosaic.enabled': true })).toEqual(near(corners, 8));
    },
  );

  // The shape covers the centre during the first second only. At 0 the canvas shows its 255 over
  // the black film, and at 2 seconds 0 again. The clip's own picture must be 0 both times, or the
  // shape was painted into a picture that is kept.
  it('a frozen, graded frame keeps nothing of a shape that lay on it in the export', async () => {
    const film = mediaAsset('a', await filmFile({ frames: 1, ...SIZE }));
    const params = { 'color.enabled': true, 'color.exposure': 1 };
    const frozen = clip('video', [0, 3], params, { mediaId: 'a', freezeSourceTime: 0 });
    const shape = clip('graphic', [0, 1], { 'transform.scaleX': 0.2 }, { definitionId: 'rectangle' });
    const background = { type: 'color', color: 'transparent' } as const;
    const renderer = new CanvasRenderer({ ...SIZE, fps: { numerator: 30, denominator: 1 } });
    const node = buildScene({
      canvasSize: SIZE,
      tracks: sceneTracks([frozen], [shape]),
      mediaAssets: [film],
      duration: 0,
      background,
    });
    const greens = [];
    for (const seconds of [0, 2]) {
      const capture = await renderer.prepareCapture({ node, time: seconds * TICKS_PER_SECOND });
      const source = capture({ timestamp: 0, duration: 0 })();
      // A transparent background adds no node, so here the film is child 0.
      const { picture } = (node.children[0] as ImageNode).resolved ?? {};
      greens.push([{ source, ...SIZE }, picture as ClipPicture].map((one) => pixelReader(one)(320, 180)[1]));
      // Close only after the pixels are read, which pixelReader does as soon as it is called.
      source.close();
    }
    expect(greens.flat()).toEqual(near([255, 0, 0, 0], 3));
  });
});
