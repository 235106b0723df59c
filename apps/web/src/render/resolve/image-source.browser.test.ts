import { afterEach, expect, it, vi } from 'vitest';
import { imageFile } from '../../../testing/scenes.ts';
import { forgetImageSource, loadImageSource } from './image-source.ts';

afterEach(() => vi.useRealTimers());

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

it('forgets the oldest of many pictures, but none that is being drawn', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const file = await imageFile(10, 10, (context) => context.fillRect(0, 0, 5, 5));
  const urls = Array.from({ length: 30 }, () => URL.createObjectURL(file));
  const pictures = await Promise.all(urls.map((url) => loadImageSource({ url })));
  vi.setSystemTime(Date.now() + 5000);
  const [first = '', ...others] = urls;
  const another = URL.createObjectURL(file);
  expect(await loadImageSource({ url: first })).toBe(pictures[0]);
  await loadImageSource({ url: another });
  expect(await loadImageSource({ url: first })).toBe(pictures[0]);
  expect(await loadImageSource({ url: others.at(-1) ?? '' })).not.toBe(pictures.at(-1));
  for (const url of [...urls, another]) URL.revokeObjectURL(url);
});
