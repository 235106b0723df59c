/*
 * Lays a veil of colours drawn from the prompt over each given picture and returns them as PNGs.
 */
import { upright } from '../../media/pictures.ts';
import type { SampleModel } from '../model.ts';
import { finish, paint, scaled } from './painting.ts';

export const edit: SampleModel = {
  id: 'sample-edit',
  name: '샘플 · 이미지 편집',
  modality: 'image',
  takes: ['prompt', 'init_image', 'strength', 'mono'],
  requires: 'init_image',
  unit: '장',
  usd: 0.02,
  make: ({ prompt, strength, mono, pictures }) =>
    Promise.all(
      pictures('init_image').map(async (picture) => {
        // Factor 1 can only shrink: 8192×4096 becomes 4096×2048.
        const size = scaled(picture, 1);
        // Applied to veil and ground alike, or colour would return through the veil.
        const saturation = mono ? 0 : 1;
        const tint = await paint(size, prompt)
          .removeAlpha()
          .modulate({ saturation })
          .png({ compressionLevel: 0 })
          .toBuffer();
        // Strength 4 gives an opacity of 0.5.
        const veil = await upright(tint)
          .ensureAlpha(strength / 8)
          .raw()
          .toBuffer();
        // Raw pixels carry no dimensions, so size and channel count must be stated; the fourth
        // channel is the alpha added above.
        const layers = [{ input: veil, raw: { ...size, channels: 4 }, blend: 'atop' }] as const;
        const ground = upright(picture.bytes).resize(size).modulate({ saturation });
        return { extension: 'png', bytes: await finish(ground, size, { caption: prompt, layers }) };
      }),
    ),
};
