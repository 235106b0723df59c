/*
 * Paints the asked number of pictures from the prompt and settings, with the references laid over
 * the top edge. The painting's seed text includes the index, so pictures of one job differ while
 * the same values give the same colours again.
 */
import type { OverlayOptions } from 'sharp';
import type { Picture, Size } from '../../media/pictures.ts';
import type { SampleModel } from '../model.ts';
import { filling, finish, paint, sizeOf } from './painting.ts';

const GAP = 16;
const RIM = 4;

/** The references side by side along the top, each in a white rim. */
function insets(references: readonly Picture[], { width, height }: Size): Promise<OverlayOptions[]> {
  // A quarter of the short side, or less when the row would not fit. At 1024×1024, two references
  // get 256 each; four get 1008 / 4 - 16 = 236, and the last ends at 1008, one gap from the edge.
  const side = Math.floor(Math.min(Math.min(width, height) / 4, (width - GAP) / references.length - GAP));
  return Promise.all(
    references.map(async (reference, index) => ({
      input: await filling(reference, { width: side - 2 * RIM, height: side - 2 * RIM })
        .extend({ top: RIM, bottom: RIM, left: RIM, right: RIM, background: '#fff' })
        .png()
        .toBuffer(),
      left: GAP + index * (side + GAP),
      top: GAP,
    })),
  );
}

export const image: SampleModel = {
  id: 'sample-image',
  name: '샘플 · 이미지',
  modality: 'image',
  takes: ['prompt', 'ref_images', 'aspect_ratio', 'count', 'style_preset', 'seed'],
  unit: '장',
  usd: 0.04,
  units: ({ count }) => count,
  async make({ prompt, aspect_ratio, count, style_preset, seed, pictures }) {
    const size = sizeOf(aspect_ratio, 1024);
    // Made once and shared by all pictures of the job.
    const layers = await insets(pictures('ref_images'), size);
    return Promise.all(
      Array.from({ length: count }, async (_, index) => ({
        extension: 'png',
        bytes: await finish(paint(size, [prompt, style_preset, seed, index].join()), size, {
          headline: prompt,
          layers,
        }),
      })),
    );
  },
};
