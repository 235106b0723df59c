/** Pixel steps work on bytes and drawn steps on a canvas; a picture changes over only where the kind of step does. */
import { isOpaque } from '../../core/film-frame.ts';
import type { Box, Pixels, Size } from '../../core/index.ts';
import { giveBack, isPixels, pixelsOf, toDrawable } from '../../core/pixels.ts';
import { isSameSize } from '../../model/project/canvas-size.ts';
import type { ClipPicture, Picture } from '../picture.ts';
import { runInBands } from './bands/bands.ts';
import { cropSource, getCropBox } from './crop.ts';
import type { WorkSizes } from './stage.ts';
import { getStage, type Step } from './steps.ts';

const drawingOf = ({ stage, data }: Step) => getStage(stage).drawing?.(data);

/** A decoder's own bytes cost a fraction of reading a canvas. */
const hasOwnBytes = (source: ClipPicture['source'], size: Size): source is VideoFrame =>
  source instanceof VideoFrame &&
  source.format !== null &&
  isOpaque(source) &&
  isSameSize(source.visibleRect as Size, size);

async function changePixels(
  picture: ClipPicture,
  box: Box,
  sizes: WorkSizes,
  steps: readonly Step[],
): Promise<Pixels> {
  const { source } = picture;
  const size = sizes.picture;
  if (isPixels(source) && isSameSize(box, size)) return runInBands(source, box, sizes, steps);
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

function onCanvas(picture: ClipPicture, box: Box, size: Size): Picture {
  // A film's picture would be converted anew each time it is drawn.
  const isReady = isSameSize(picture, size) && !(picture.source instanceof VideoFrame);
  return {
    ...size,
    source: isReady ? toDrawable(picture.source) : cropSource({ picture, box, size }).canvas,
  };
}

/** A new picture of the wanted size from a box of this one. */
export async function runSteps(
  picture: ClipPicture,
  box: Box,
  sizes: WorkSizes,
  steps: readonly Step[],
): Promise<ClipPicture> {
  const { picture: size, original } = sizes;
  const [first] = steps;
  if (!first) return { ...onCanvas(picture, box, size), original };
  const draw = drawingOf(first);
  const drawnAt = steps.findIndex(drawingOf);
  const count = draw ? 1 : drawnAt < 0 ? steps.length : drawnAt;
  const source = draw
    ? draw(onCanvas(picture, box, size)).source
    : await changePixels(picture, box, sizes, steps.slice(0, count));
  const result = { ...size, source, original };
  return count === steps.length ? result : runSteps(result, getCropBox(size), sizes, steps.slice(count));
}
