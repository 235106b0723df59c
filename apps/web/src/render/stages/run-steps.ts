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

/** A decoder's own bytes cost a fraction of reading a canvas. */
const hasOwnBytes = (source: ClipPicture['source'], size: Size): source is VideoFrame =>
  source instanceof VideoFrame && hasOpaqueBytes(source) && isSameSize(source.visibleRect as Size, size);

async function changePixels(
  picture: ClipPicture,
  box: Box,
  sizes: WorkSizes,
  steps: readonly Step[],
): Promise<Pixels> {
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
  const { context } = cropSource({ picture, box, size, willReadFrequently: true });
  const data = new Uint8Array(context.getImageData(0, 0, size.width, size.height).data.buffer);
  return runInBands({ ...size, data, hasAlpha: true }, getCropBox(size), sizes, steps);
}

async function begin(picture: ClipPicture, box: Box, sizes: WorkSizes, steps: readonly Step[]) {
  const { source } = picture;
  const size = sizes.picture;
  // Drawing a film's picture costs several times as much as the way over its bytes.
  if (steps.length > 0 || hasOwnBytes(source, picture)) return changePixels(picture, box, sizes, steps);
  if (isSameSize(picture, size) && !(source instanceof VideoFrame)) return source;
  return isPixels(source)
    ? changePixels(picture, box, sizes, steps)
    : cropSource({ picture, box, size }).canvas;
}

function leadingPixelSteps(steps: readonly Step[]): readonly Step[] {
  const drawnAt = steps.findIndex(drawingOf);
  return drawnAt < 0 ? steps : steps.slice(0, drawnAt);
}

/** A new picture of the wanted size from a box of this one. */
export async function runSteps(
  picture: ClipPicture,
  box: Box,
  sizes: WorkSizes,
  steps: readonly Step[],
): Promise<ClipPicture> {
  const { picture: size, original } = sizes;
  let source: ClipPicture['source'] = await begin(picture, box, sizes, leadingPixelSteps(steps));
  for (const [index, step] of steps.entries()) {
    const draw = drawingOf(step);
    if (!draw) continue;
    source = draw({ ...size, source: toDrawable(source) }).source;
    const following = leadingPixelSteps(steps.slice(index + 1));
    if (following.length > 0)
      source = await changePixels({ ...size, source }, getCropBox(size), sizes, following);
  }
  return { ...size, source, original };
}
