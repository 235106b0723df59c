/*
 * Doubles each given picture, or enlarges it less where a side would pass 4096: 3000×1500 becomes
 * 4096×2048. The sample mark is the only lettering.
 */
import { upright } from '../../media/pictures.ts';
import type { SampleModel } from '../model.ts';
import { finish, scaled } from './painting.ts';

export const upscale: SampleModel = {
  id: 'upscale',
  name: '샘플 · 2배 확대',
  modality: 'image',
  takes: ['init_image'],
  requires: 'init_image',
  unit: '장',
  usd: 0.01,
  make: ({ pictures }) =>
    Promise.all(
      pictures('init_image').map(async (picture) => {
        const size = scaled(picture, 2);
        return { extension: 'png', bytes: await finish(upright(picture.bytes).resize(size), size) };
      }),
    ),
};
