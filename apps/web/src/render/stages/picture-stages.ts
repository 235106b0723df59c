import type { Size } from '../../core/index.ts';
import type { ImageElement, VideoElement } from '../../model/elements/types.ts';
import { isSameSize } from '../../model/project/canvas-size.ts';
import type { ClipPicture } from '../picture.ts';
import { getSizeStep } from '../render-size.ts';
import { type Crop, getCropBox, getCroppedSize, readCropFromParams } from './crop.ts';
import { isKept, keepResult } from './kept-results.ts';
import { readUncroppedMosaic } from './mosaic.ts';
import { runSteps } from './run-steps.ts';
import type { PictureMoment } from './stage.ts';
import { getStage, STAGE_NAMES, type StageName, type Step } from './steps.ts';

/** What a clip asks for, whatever the time. */
export interface PictureStages {
  readonly crop?: Crop;
  readonly active: readonly { readonly stage: StageName; readonly settings: unknown }[];
}

export const readPictureStages = (element: VideoElement | ImageElement): PictureStages => ({
  crop: readCropFromParams(element),
  active: STAGE_NAMES.map((stage) => ({ stage, settings: getStage(stage).read(element) })).filter(
    ({ settings }) => settings !== undefined,
  ),
});

/** A blurred background shows the whole source as it is, but must not give away what the clip's mosaic hides. */
export function readBackdropStages(element: VideoElement | ImageElement): PictureStages {
  const settings = readUncroppedMosaic(element);
  return { active: settings ? [{ stage: 'mosaic', settings }] : [] };
}

async function listSteps({ active }: PictureStages, moment: PictureMoment): Promise<Step[]> {
  const lists = active.map(async ({ stage, settings }) =>
    (await getStage(stage).steps(settings, moment)).map((data) => ({ stage, data })),
  );
  return (await Promise.all(lists)).flat();
}

/** No more pixels than are shown. A still picture has a few sizes only, or it would be made anew all through a zoom. */
function reduce({ width, height }: Size, shown: Size, isStill: boolean): Size {
  const needed = Math.max(shown.width / width, shown.height / height);
  const scale = Math.min(1, isStill ? getSizeStep({ width, height }, shown) : needed);
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

interface Work {
  readonly crop?: Crop;
  readonly steps: readonly Step[];
  readonly shownSize?: Size;
  readonly isStill: boolean;
}

async function workOn(picture: ClipPicture, { crop, steps, shownSize, isStill }: Work): Promise<ClipPicture> {
  const box = getCropBox(picture, crop);
  if (steps.length === 0 && isSameSize(box, picture)) return picture;
  const keyFor = (size: Size) => JSON.stringify([picture.contentKey, box, size, steps]);
  const full = getCroppedSize(picture, crop);
  const size = shownSize && !isKept(picture, keyFor(full)) ? reduce(full, shownSize, isStill) : full;
  const original = getCroppedSize(picture.original ?? picture, crop);
  return keepResult(picture, keyFor(size), () => runSteps(picture, box, { picture: size, original }, steps));
}

/** Gives the picture itself when there is nothing to do. With `shownSize`, the result may be a smaller copy. */
export async function runPictureStages(input: {
  picture: ClipPicture;
  stages: PictureStages;
  moment: PictureMoment;
  shownSize?: Size;
}): Promise<ClipPicture> {
  const { picture, stages, moment, shownSize } = input;
  const { crop } = stages;
  const steps = await listSteps(stages, moment);
  const isStill = picture.contentKey === undefined;
  if (!isStill) return workOn(picture, { crop, steps, shownSize, isStill });
  // Effects may change with the time; what comes before them is kept by itself.
  const isEffect = ({ stage }: Step) => stage === 'effects';
  const base = await workOn(picture, {
    crop,
    steps: steps.filter((step) => !isEffect(step)),
    shownSize,
    isStill,
  });
  return workOn(base, { steps: steps.filter(isEffect), shownSize, isStill });
}
