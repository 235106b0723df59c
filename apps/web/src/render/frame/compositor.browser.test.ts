/*
 * Checks the compositor in a real browser by the colours that come out and by how many textures
 * are uploaded. The tests share one compositor, so each starts with the size set back and no
 * textures held. They go through the same path as the renderer: sync the textures, then render to
 * the canvas or capture a frame. Small solid pictures and a square drawn from 8 to 24 make it easy
 * to tell what a given pixel must be.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { layer } from '../../../testing/layers.ts';
import type { FrameDescriptor } from '../../core/frame.ts';
import { onRenderPerfFrameComplete, summarizeRenderPerf } from '../render-timing.ts';
import { WasmCompositor, wasmCompositor } from './compositor.ts';
import type { ExternalTexture, FrameTexture, RenderedTexture } from './frame-types.ts';

const SIZE = { width: 64, height: 32 };

const frameOf = (...ids: string[]): FrameDescriptor => ({
  ...SIZE,
  clear: { color: [0, 0, 0, 1] },
  items: ids.map((id) => layer(id, SIZE)),
});

function solid(color: string): OffscreenCanvas {
  const canvas = new OffscreenCanvas(SIZE.width, SIZE.height);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.fillStyle = color;
  context.fillRect(0, 0, SIZE.width, SIZE.height);
  return canvas;
}

const external = (source: ExternalTexture['source'], contentKey?: string): ExternalTexture => ({
  kind: 'external',
  id: 'picture',
  source,
  ...SIZE,
  contentKey,
});

/**
 * The hash is also the fill colour, so another hash gives another drawing. Whatever is passed in
 * `more` replaces these defaults.
 */
const rendered = (contentHash: string, more: Partial<RenderedTexture> = {}): RenderedTexture => ({
  kind: 'rendered',
  id: 'drawing',
  contentHash,
  ...SIZE,
  draw: (context) => {
    context.fillStyle = contentHash;
    context.fillRect(8, 8, 16, 16);
  },
  ...more,
});

function colorAt(source: CanvasImageSource, x: number, y: number): number[] {
  const context = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
  // Shifting the source by -x, -y puts the wanted pixel on the only pixel of this canvas. Alpha is
  // dropped, so a transparent pixel reads as black.
  context.drawImage(source, -x, -y);
  return [...context.getImageData(0, 0, 1, 1).data].slice(0, 3);
}

/** How many pictures went to the GPU. */
function uploads(textures: readonly FrameTexture[]): number {
  const count = () =>
    summarizeRenderPerf().counters.find(({ counter }) => counter === 'textureUpload')?.total ?? 0;
  // The counter is a running total; the difference is what this one sync added.
  const before = count();
  wasmCompositor.syncTextures(textures);
  onRenderPerfFrameComplete();
  return count() - before;
}

beforeEach(() => {
  globalThis.__renderPerf = true;
  wasmCompositor.ensureInitialized(SIZE);
  // An empty list releases whatever the test before left on the GPU, so the upload counts start
  // from nothing.
  wasmCompositor.syncTextures([]);
});
afterEach(() => {
  globalThis.__renderPerf = undefined;
});

test('only what changed goes to the GPU', () => {
  const film = new VideoFrame(solid('red'), { timestamp: 0 });
  const canvas = solid('blue');
  expect(uploads([external(canvas, '1'), rendered('red')])).toBe(2);
  expect(uploads([external(canvas, '1'), rendered('red')])).toBe(0);
  // The canvas is the same object as before; the new key alone tells that its content changed.
  expect(uploads([external(canvas, '2'), rendered('lime')])).toBe(2);
  // Leaving the picture out releases it, which is why the next line has to upload it again under
  // an unchanged key.
  expect(uploads([rendered('lime')])).toBe(0);
  expect(uploads([external(canvas, '2'), rendered('lime')])).toBe(1);
  // A decoded picture is the same at any time.
  expect(uploads([external(film, '1')])).toBe(1);
  expect(uploads([external(film, '2')])).toBe(0);
  film.close();
});

test.each([true, false])(
  'a film picture keeps its colours (bytes fetched before: %s)',
  async (isPrepared) => {
    // rgb(200, 60, 40) as most cameras write it.
    const planes = new Uint8Array(64 * 32 * 1.5).fill(92, 0, 64 * 32);
    // The planes lie one after another: 2048 bytes of brightness, then 512 for each of the two
    // colour planes, which have half the width and half the height. That makes 3072 bytes.
    planes.fill(105, 64 * 32, 64 * 32 * 1.25).fill(190, 64 * 32 * 1.25);
    const film = new VideoFrame(planes, {
      format: 'I420',
      codedWidth: 64,
      codedHeight: 32,
      timestamp: 0,
      colorSpace: { matrix: 'bt709', primaries: 'bt709', transfer: 'bt709', fullRange: false },
    });
    // With this step the sync finds the bytes ready; without it the sync uploads the film picture
    // itself. Both ways must give the same colour.
    if (isPrepared) await wasmCompositor.prepareTextures([external(film)]);
    wasmCompositor.syncTextures([external(film)]);
    // The picture may be closed before the render, since the upload has already taken its content.
    film.close();
    wasmCompositor.render(frameOf('picture'));
    const color = colorAt(wasmCompositor.getCanvas(), 5, 5);
    const difference = [200, 60, 40].map((wanted, index) => Math.abs(wanted - (color[index] ?? 0)));
    // Going from RGB to 8-bit YUV and back rounds, so each channel may be off by up to 3.
    expect(Math.max(...difference)).toBeLessThan(4);
  },
);

test('a picture larger than the GPU takes is shown all the same', () => {
  const canvas = new OffscreenCanvas(20_000, 10);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.fillStyle = 'red';
  context.fillRect(10_000, 0, 10_000, 10);
  wasmCompositor.syncTextures([{ ...external(canvas), width: 20_000, height: 10 }]);
  wasmCompositor.render(frameOf('picture'));
  // The 20,000 pixels are shown on 64, so the red half starts at 10,000 × 64 / 20,000 = 32. Column
  // 30 is still black and column 33 is fully red.
  expect([30, 33].map((x) => colorAt(wasmCompositor.getCanvas(), x, 5)[0])).toEqual([0, 255]);
});

test('a drawing keeps its canvas while its size stays, and starts on a clear one', () => {
  const canvases = new Set<unknown>();
  const draw: RenderedTexture['draw'] = (context) => {
    canvases.add(context.canvas);
    // The first drawing fills the canvas with red, so the second would find red here if the canvas
    // were not cleared in between.
    expect(colorAt(context.canvas, 8, 8)).toEqual([0, 0, 0]);
    context.fillStyle = 'red';
    context.fillRect(0, 0, 64, 32);
  };
  wasmCompositor.syncTextures([rendered('a', { draw })]);
  wasmCompositor.syncTextures([rendered('b', { draw })]);
  expect(canvases.size).toBe(1);
  // The hash stays, but the new width alone makes the texture stale and asks for a canvas of its
  // own.
  wasmCompositor.syncTextures([rendered('b', { draw, width: 32 })]);
  expect(canvases.size).toBe(2);
});

test('a drawing that names its painted part looks the same', () => {
  const box = { x: 6, y: 4, width: 30, height: 24 };
  for (const more of [{}, { box }]) {
    wasmCompositor.syncTextures([rendered('red', more)]);
    wasmCompositor.render(frameOf('drawing'));
    const row = [7, 8, 23, 24].map((x) => colorAt(wasmCompositor.getCanvas(), x, 12)[0]);
    expect(row).toEqual([0, 255, 255, 0]);
  }
});

test('an encoder gets what the page would show, the right way up', async () => {
  wasmCompositor.syncTextures([rendered('rgb(200 60 40)')]);
  const captured = wasmCompositor.capture(frameOf('drawing'), { timestamp: 7, duration: 5 })();
  const again = wasmCompositor.capture(frameOf('drawing'), { timestamp: 12, duration: 5 })();
  for (const frame of [captured, again]) {
    const bytes = new Uint8Array(frame.allocationSize());
    await frame.copyTo(bytes);
    // Four bytes a pixel and 64 pixels a row: the pixel at 8, 8 starts at byte (8 × 64 + 8) × 4 =
    // 2080.
    const at = (x: number, y: number) => [...bytes.slice((y * 64 + x) * 4, (y * 64 + x) * 4 + 3)];
    expect([at(8, 8), at(8, 7), at(8, 24)]).toEqual([
      [200, 60, 40],
      [0, 0, 0],
      [0, 0, 0],
    ]);
  }
  expect([captured.timestamp, again.timestamp, again.duration]).toEqual([7, 12, 5]);
  captured.close();
  again.close();
});

test('the page goes on showing its picture while an encoder gets frames of another size', () => {
  wasmCompositor.syncTextures([external(solid('blue'))]);
  wasmCompositor.render(frameOf('picture'));
  // The larger size is set after the render, as an export beside the preview would do; the canvas
  // must keep the blue it already shows.
  wasmCompositor.ensureInitialized({ width: 100, height: 50 });
  wasmCompositor
    .capture({ ...frameOf('picture'), width: 100, height: 50 }, { timestamp: 0, duration: 1 })()
    .close();
  expect(colorAt(wasmCompositor.getCanvas(), 40, 20)).toEqual([0, 0, 255]);
});

test('after a lost GPU nothing is drawn until it is back, and then everything', async () => {
  const textures = [external(solid('blue')), rendered('red')];
  const canvas = wasmCompositor.getCanvas();
  // Asking again for the same kind of context returns the one that the compositor draws with, so
  // losing it here hits the compositor itself.
  const context = canvas.getContext('webgl2')?.getExtension('WEBGL_lose_context');
  wasmCompositor.syncTextures(textures);
  const restored = new Promise((resolve) => canvas.addEventListener('webglcontextrestored', resolve));
  // It may be asked for again once the event is over.
  const lost = new Promise((resolve) =>
    canvas.addEventListener('webglcontextlost', () => setTimeout(resolve)),
  );
  context?.loseContext();
  // The lost event comes in a later task, so this already has to fail before any listener has
  // heard of the loss.
  expect(() => wasmCompositor.render(frameOf('picture'))).toThrow('연결이 끊겼어요');
  expect(() => wasmCompositor.capture(frameOf('picture'), { timestamp: 0, duration: 1 })()).toThrow();
  await lost;
  context?.restoreContext();
  await restored;
  // These are the same textures as before the loss. They are uploaded again only because the
  // restore empties the cache; otherwise they would count as held while the GPU has nothing.
  wasmCompositor.syncTextures(textures);
  wasmCompositor.render(frameOf('picture', 'drawing'));
  // The point 2, 2 lies outside the drawn square and shows the picture below; 10, 10 lies inside
  // it.
  expect([colorAt(canvas, 2, 2), colorAt(canvas, 10, 10)]).toEqual([
    [0, 0, 255],
    [255, 0, 0],
  ]);
});

test('there is no canvas before the compositor is made', () => {
  expect(() => new WasmCompositor().getCanvas()).toThrow('Compositor is not initialized');
});
