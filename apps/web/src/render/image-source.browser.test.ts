import { expect, it } from 'vitest';
import { imageFile } from '../../testing/scenes.ts';
import { forgetImageSource, loadImageSource } from './image-source.ts';

it('loads a picture once for each size, until its address is revoked', async () => {
  const url = URL.createObjectURL(await imageFile(4000, 1000, (context) => context.fillRect(0, 0, 10, 10)));
  const small = await loadImageSource({ url, maxSourceSize: 2048 });
  expect(small).toMatchObject({ width: 2048, height: 512 });
  expect(await loadImageSource({ url, maxSourceSize: 2048 })).toBe(small);
  const full = await loadImageSource({ url });
  expect(full).toMatchObject({ width: 4000, height: 1000 });
  expect((await loadImageSource({ url, maxSourceSize: 4000 })).source).toBeInstanceOf(HTMLImageElement);
  forgetImageSource({ url });
  expect(await loadImageSource({ url })).not.toBe(full);
  URL.revokeObjectURL(url);
});
