/** Pixel steps work on bytes and drawn steps on a canvas; a picture changes over only where the kind of step does. */
import { hasOpaqueBytes } from '../../core/film-frame.ts';
import type { Box, Pixels, Size } from '../../core/index.ts';
import { giveBack, isPixels, pixelsOf, toDrawable } from '../../core/pixels.ts';
import { isSameSize } from '../../model/project/canvas-size.ts';
import type { ClipPicture } from '../picture.ts';
import { runInBands } from './bands/bands.ts';
import { cropSource, getCropBox } from './crop.ts';
import type { WorkSizes } from './stage.ts';
import { getStage, type Step } from './steps.ts';

const drawingOf = ({ stage, data }: Step) => getStage(stage).drawing?.(data);

/** A decoder's own bytes cost a fraction of drawing its picture. */
const hasOwnBytes = (source: ClipPicture['source'], size: Size): source is VideoFrame =>
  source instanceof VideoFrame && hasOpaqueBytes(source) && isSameSize(source.visibleRect as Size, size);

function readCanvas(canvas: OffscreenCanvas): Pixels {
  const { width, height } = canvas;
  const image = (canvas.getContext('2d') as OffscreenCanvasRenderingContext2D).getImageData(
    0,
    0,
    width,
    height,
  );
  return { width, height, data: new Uint8Array(image.data.buffer), hasAlpha: true };
}

/** Crops and scales the picture, and runs pixel steps on it. */
async function begin(
  picture: ClipPicture,
  box: Box,
  sizes: WorkSizes,
  steps: readonly Step[],
): Promise<Pixels | OffscreenCanvas> {
  const { source } = picture;
  const size = sizes.picture;
  if (isPixels(source) && (!source.hasAlpha || isSameSize(box, size)))
    return runInBands(source, box, sizes, steps);
  if (hasOwnBytes(source, picture)) {
    const pixels = await pixelsOf(source);
    const result = runInBands(pixels, box, sizes, steps);
    giveBack(pixels);
    return result;
  }
  const { canvas } = cropSource({ picture, box, size });
  return steps.length > 0 ? runInBands(readCanvas(canvas), getCropBox(size), sizes, steps) : canvas;
}

function leadingPixelSteps(steps: readonly Step[]): readonly Step[] {
  const drawnAt = steps.findIndex(drawingOf);
  return drawnAt < 0 ? steps : steps.slice(0, drawnAt);
}

/** New pixels of the wanted size from a box of the picture. */
export async function runSteps(
  picture: ClipPicture,
  box: Box,
  sizes: WorkSizes,
  steps: readonly Step[],
): Promise<ClipPicture> {
  const { picture: size, original } = sizes;
  let source = await begin(picture, box, sizes, leadingPixelSteps(steps));
  const hadAlpha = !isPixels(source) || source.hasAlpha === true;
  const hasAlphaAfter = (done: readonly Step[]) =>
    hadAlpha || done.some(({ stage, data }) => getStage(stage).makesTransparent?.(data));
  for (const [index, step] of steps.entries()) {
    const draw = drawingOf(step);
    if (!draw) continue;
    const canvas = draw({ ...size, source: toDrawable(source) }, !hasAlphaAfter(steps.slice(0, index)));
    const following = leadingPixelSteps(steps.slice(index + 1));
    source =
      following.length > 0
        ? await runInBands(readCanvas(canvas), getCropBox(size), sizes, following)
        : canvas;
  }
  // The compositor takes bytes faster than a canvas, and need not mix what is opaque.
  const pixels = isPixels(source) ? source : readCanvas(source);
  return { ...size, source: { ...pixels, hasAlpha: hasAlphaAfter(steps), isLent: true }, original };
}
