import { expect, test } from 'vitest';
import { buildGaussianBlurPasses } from '../model/effects/blur.ts';
import { gpuRenderer } from './gpu-renderer.ts';

const SIZE = { width: 80, height: 40 };

/** Clear on the left, white from the middle on. */
function half(): OffscreenCanvas {
  const canvas = new OffscreenCanvas(SIZE.width, SIZE.height);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.fillStyle = 'white';
  context.fillRect(40, 0, 40, 40);
  return canvas;
}

function alphaRow(picture: OffscreenCanvas, ...columns: number[]): number[] {
  const context = picture.getContext('2d') as OffscreenCanvasRenderingContext2D;
  return columns.map((x) => context.getImageData(x, 1, 1, 1).data[3] ?? 0);
}

test('single pictures pass through until the GPU is there, then they are blurred and feathered', async () => {
  const picture = half();
  const passes = buildGaussianBlurPasses({ sigmaX: 4, sigmaY: 4 });
  expect(gpuRenderer.isGpuAvailable()).toBe(false);
  expect(gpuRenderer.applyEffect({ source: picture, ...SIZE, passes })).toBe(picture);
  expect(gpuRenderer.applyMaskFeather({ maskCanvas: picture, ...SIZE, feather: 9 })).toBe(picture);

  await gpuRenderer.initializeGpuRenderer();
  expect(gpuRenderer.isGpuAvailable()).toBe(true);
  expect(gpuRenderer.applyEffect({ source: picture, ...SIZE, passes: [] })).toBe(picture);
  const blurred = gpuRenderer.applyEffect({ source: picture, ...SIZE, passes });
  const [far, before, after, end] = alphaRow(blurred, 20, 36, 43, 79);
  expect([far, end]).toEqual([0, 255]);
  expect(Math.abs((before ?? 0) - 49)).toBeLessThan(6);
  expect(Math.abs((after ?? 0) - 206)).toBeLessThan(6);

  const soft = gpuRenderer.applyMaskFeather({ maskCanvas: picture, ...SIZE, feather: 4 * Math.sqrt(12) });
  expect(alphaRow(soft, 36, 43)).toEqual([before, after]);
  const unknown = [{ shader: 'sparkle', uniforms: {} }];
  expect(() => gpuRenderer.applyEffect({ source: picture, ...SIZE, passes: unknown })).toThrow('sparkle');
});
