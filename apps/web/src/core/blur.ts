import { createCanvasSurface } from '../lib/canvas-surface.ts';
import type { EffectPass } from './frame.ts';
import { core, coreBlock } from './module.ts';

/** Standard deviations in pixels. */
export interface Blur {
  readonly sigmaX: number;
  readonly sigmaY: number;
}

const numbersOf = (value: number | readonly number[] | undefined) =>
  value === undefined ? [] : typeof value === 'number' ? [value] : value;

/** What a run of passes comes to: blurs one after another add up in their squares. */
export function combinedBlur(passes: readonly EffectPass[]): Blur {
  let varianceX = 0;
  let varianceY = 0;
  for (const { shader, uniforms } of passes) {
    if (shader !== 'gaussian-blur') throw new Error(`Unknown shader: ${shader}`);
    const [sigma = 0] = numbersOf(uniforms.u_sigma);
    const [x = 0, y = 0] = numbersOf(uniforms.u_direction);
    varianceX += (sigma * x) ** 2;
    varianceY += (sigma * y) ** 2;
  }
  return { sigmaX: Math.sqrt(varianceX), sigmaY: Math.sqrt(varianceY) };
}

/** A feather is as wide as the ramp of an even blur: its deviation is its width over the root of 12. */
export const featherBlur = (feather: number): Blur => {
  const sigma = feather / Math.sqrt(12);
  return { sigmaX: sigma, sigmaY: sigma };
};

/** The picture at that size, blurred; beyond its edges it counts as going on. */
export function blurPicture(
  source: CanvasImageSource,
  { width, height, sigmaX, sigmaY }: Blur & { width: number; height: number },
): OffscreenCanvas {
  const across = core.blurReduction(sigmaX);
  const down = core.blurReduction(sigmaY);
  const small = createCanvasSurface({ width: Math.ceil(width / across), height: Math.ceil(height / down) });
  small.context.imageSmoothingQuality = 'high';
  small.context.drawImage(source, 0, 0, small.canvas.width, small.canvas.height);
  const image = small.context.getImageData(0, 0, small.canvas.width, small.canvas.height);
  coreBlock(image.data.length).set(image.data);
  core.blurPixels(
    image.width,
    image.height,
    core.remainingSigma(sigmaX, across),
    core.remainingSigma(sigmaY, down),
  );
  image.data.set(coreBlock(image.data.length));
  small.context.putImageData(image, 0, 0);
  if (image.width === width && image.height === height) return small.canvas;

  const full = createCanvasSurface({ width, height });
  full.context.drawImage(small.canvas, 0, 0, width, height);
  return full.canvas;
}
