import { ALL_FORMATS, BlobSource, Input, VideoSampleSink } from 'mediabunny';
import { beforeAll, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { filmFile } from '../../testing/media.ts';
import { clip, imageFile, mediaAsset, sceneTracks } from '../../testing/scenes.ts';
import { hexToRgb } from '../model/color/rgb.ts';
import { registerDefaultGraphics } from '../model/graphics/registry.ts';
import { TICKS_PER_SECOND } from '../model/time/media-time.ts';
import { CanvasRenderer } from '../render/canvas-renderer.ts';
import { wasmCompositor } from '../render/frame/compositor.ts';
import { renderQueue } from '../render/render-queue.ts';
import { buildScene, type SceneInput } from '../render/scene/build-scene.ts';
import type { RootNode } from '../render/scene/nodes.ts';
import { exportScene } from './export-scene.ts';

/** What a trial decides elsewhere. */
const transfer = vi.hoisted(() => ({ picturesAsBytes: false, framesAsBytes: false }));
vi.mock('../core/gpu/transfer.ts', () => ({ AS_BYTES: transfer, fastestTransfer: async () => transfer }));

const SIZE = { width: 640, height: 360 };
const FPS = { numerator: 30, denominator: 1 };
const COLORS = ['#ffffff', '#c83c28', '#3ca050', '#c0c0c0', '#808080', '#404040', '#202020', '#000000'];
/** One in each bar, in the flag and in the shape. */
const SPOTS = [...COLORS.map((_, index) => [40 + 80 * index, 20] as const), [120, 280], [520, 280]] as const;
let scene: SceneInput;
let preview: RootNode;

function drawBars(context: OffscreenCanvasRenderingContext2D): void {
  const { width, height } = context.canvas;
  for (const [index, color] of COLORS.entries()) {
    context.fillStyle = color;
    context.fillRect((index * width) / COLORS.length, 0, width / COLORS.length, height);
  }
}

function drawUpsideDown(context: OffscreenCanvasRenderingContext2D): void {
  context.setTransform(-1, 0, 0, -1, SIZE.width, SIZE.height);
  drawBars(context);
}

/** A film that has to be turned, then a large photo; above them a flag and a shape. */
beforeAll(async () => {
  registerDefaultGraphics();
  const small = { 'transform.scaleX': 0.3, 'transform.scaleY': 0.3, 'transform.positionY': 100 };
  scene = {
    tracks: sceneTracks(
      [clip('video', [0, 1], {}, { mediaId: 'film' }), clip('image', [1, 2], {}, { mediaId: 'photo' })],
      [clip('sticker', [0, 2], { ...small, 'transform.positionX': -200 }, { stickerId: 'flags:KR' })],
      [clip('graphic', [0, 2], { ...small, 'transform.positionX': 200 }, { definitionId: 'ellipse' })],
    ),
    mediaAssets: [
      mediaAsset('film', await filmFile({ ...SIZE, frames: 30, rotation: 180, draw: drawUpsideDown })),
      mediaAsset('photo', await imageFile(4032, 2268, drawBars)),
    ],
    duration: 2 * TICKS_PER_SECOND,
    canvasSize: SIZE,
    background: { type: 'color', color: '#446688' },
  };
  preview = buildScene({ ...scene, isPreview: true });
});

function colorsOf(picture: CanvasImageSource): number[][] {
  const context = new OffscreenCanvas(SIZE.width, SIZE.height).getContext('2d', { willReadFrequently: true });
  context?.drawImage(picture, 0, 0);
  return SPOTS.map(([x, y]) => [...(context?.getImageData(x, y, 1, 1).data ?? [])].slice(0, 3));
}

const exportWhole = (onProgress?: (state: { progress: number }) => void) =>
  exportScene({ scene, fps: FPS, options: { format: 'mp4', quality: 'very_high' }, onProgress });

/** The colours in the middle of each clip, as the film's own tags say. */
async function colorsOfFilm(): Promise<number[][]> {
  const result = await exportWhole();
  if (!result.success) throw new Error('No film');
  const input = new Input({ source: new BlobSource(result.file), formats: ALL_FORMATS });
  const track = await input.getPrimaryVideoTrack();
  const colors: number[][] = [];
  for await (const sample of track ? new VideoSampleSink(track).samplesAtTimestamps([0.5, 1.5]) : []) {
    const picture = sample?.toVideoFrame();
    if (picture) colors.push(...colorsOf(picture));
    picture?.close();
    sample?.close();
  }
  return colors;
}

async function colorsOfPreview(): Promise<number[][]> {
  const renderer = new CanvasRenderer({ ...SIZE, fps: FPS });
  const colors: number[][] = [];
  for (const seconds of [0.5, 1.5])
    await renderQueue.run('preview', async () => {
      await renderer.render({ node: preview, time: seconds * TICKS_PER_SECOND });
      colors.push(...colorsOf(renderer.getOutputCanvas()));
    });
  return colors;
}

const largestDifference = (a: readonly number[][], b: readonly number[][]) =>
  Math.max(...a.flat().map((value, index) => Math.abs(value - (b.flat()[index] ?? Number.NaN))));

test.each([
  ['handed over by the card', false],
  ['read back as bytes', true],
])('a film shows its colours when frames are %s', async (_name, framesAsBytes) => {
  Object.assign(transfer, { framesAsBytes });
  const colors = await colorsOfFilm();
  const bars = COLORS.map((color) => hexToRgb(color)?.map((value) => 255 * value) ?? []);
  const flagAndShape = [
    [0, 71, 160],
    [255, 255, 255],
  ];
  const wanted = [...bars, ...flagAndShape];
  expect(largestDifference(colors, [...wanted, ...wanted])).toBeLessThan(10);
});

test('a card that is lost ends an export, and is as good as before when it is back', async () => {
  Object.assign(transfer, { framesAsBytes: false });
  const before = [await colorsOfPreview(), await colorsOfFilm()];
  const canvas = wasmCompositor.getCanvas();
  const restored = new Promise((resolve) => canvas.addEventListener('webglcontextrestored', resolve));
  const exporting = exportWhole(({ progress }) => {
    if (progress === 0) void cdp().send('Browser.crashGpuProcess');
  });
  await expect(exporting).rejects.toThrow('그래픽 장치와 연결이 끊겼어요');
  await restored;
  expect([await colorsOfPreview(), await colorsOfFilm()]).toEqual(before);
});
