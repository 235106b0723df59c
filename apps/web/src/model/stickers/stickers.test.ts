import { expect, test } from 'vitest';
import { flagsProvider } from './flags/provider.ts';
import { resolveStickerId } from './registry.ts';
import { shapesProvider } from './shapes.ts';
import { parseStickerId } from './sticker-id.ts';
import type { Paging } from './types.ts';

test('sticker ids', () => {
  const parse = (stickerId: string) => parseStickerId({ stickerId });
  expect(parse(' flags : KR ')).toEqual({ providerId: 'flags', providerValue: 'KR' });
  expect(parse('shapes:a:b').providerValue).toBe('a:b');
  expect(() => parse('  ')).toThrow('Sticker ID must be a non-empty string');
  for (const id of [':KR', 'flags:', ' flags']) {
    expect(() => parse(id)).toThrow(`Invalid sticker ID format: "${id}". Expected "provider:value".`);
  }
  const options = { width: 20, height: 20 };
  expect(resolveStickerId({ stickerId: 'logos:x', options })).toBe('logos:x');
  expect(() => resolveStickerId({ stickerId: 'emoji:x', options })).toThrow(
    'Unknown sticker provider: emoji',
  );
});

const resolve = (stickerId: string) => resolveStickerId({ stickerId, options: { width: 20, height: 20 } });

test('a flag is a file of the editor; a shape without a graphic of its own is the rectangle', () => {
  expect(resolve('flags:GB-ENG')).toBe('/editor/flags/gb-eng.svg');
  expect(resolve('flags:../x')).toBe('/editor/flags/..%2Fx.svg');
  expect(resolve('shapes:triangle')).toContain('Polygon');
  expect(resolve('shapes:star')).toContain('Star');
  expect(resolve('shapes:constructor')).toBe(resolve('shapes:rectangle'));
});

test.each([
  ['Asia', 34],
  ['latin america', 14],
  [' middle east ', 19],
  ['korea', 2],
  ['nowhere', 0],
])('flags for "%s" are %i', async (query, total) => {
  const found = await flagsProvider.search({ query, options: {} });
  expect([found.total, found.items.length, found.hasMore]).toEqual([total, total, false]);
});

test('flags come in the order of their codes, a page at a time', async () => {
  const all = await flagsProvider.search({ query: '', options: { page: 2 } });
  expect([all.total, all.items.length, all.hasMore, all.items[0]?.id]).toEqual([254, 100, true, 'flags:AD']);
  const { items } = await flagsProvider.search({ query: 'gb', options: {} });
  expect(items.map(({ metadata }) => metadata.code)).toEqual(['GB-ENG', 'GB-NIR', 'GB-SCT', 'GB-WLS', 'GB']);
  expect(items[0]?.metadata).toMatchObject({
    region: 'Western Europe',
    languages: ['english'],
    flagColors: ['red', 'white'],
  });
  const pageOf = async (options: Paging) => {
    const [section] = (await flagsProvider.browse({ options })).sections;
    return [section?.items.length, section?.hasMore];
  };
  expect(await pageOf({ limit: 50, page: 6 })).toEqual([4, false]);
  expect(await pageOf({ limit: 50, page: 0 })).toEqual([50, true]);
  expect(await pageOf({ page: 3 })).toEqual([254, false]);
});

test.each([
  ['circle', ['Ellipse']],
  ['HEXAGON', ['Polygon']],
  ['', ['Rectangle', 'Ellipse', 'Polygon', 'Star']],
])('shapes for "%s"', async (query, names) => {
  const { items } = await shapesProvider.search({ query, options: {} });
  expect(items.map(({ name }) => name)).toEqual(names);
});
