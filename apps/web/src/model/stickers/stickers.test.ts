import { expect, test } from 'vitest';
import { resolveStickerId } from './registry.ts';
import { parseStickerId } from './sticker-id.ts';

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
