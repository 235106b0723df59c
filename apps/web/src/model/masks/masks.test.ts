import { expect, test } from 'vitest';
import { resolveStickerId } from '../stickers/registry.ts';
import { parseStickerId } from '../stickers/sticker-id.ts';
import { computeFeatherUpdate } from './feather.ts';
import { buildDefaultMaskInstance, getMaskDefinition, masksRegistry } from './registry.ts';

test('every kind of mask gets a soft edge and an outline after its own values', () => {
  masksRegistry.registerMask({
    definition: {
      type: 'test',
      name: 'Test',
      params: [{ key: 'scale', label: '', type: 'number', default: 1 }],
      renderer: { body: { kind: 'drawOpaque', drawOpaque: () => {} } },
      buildDefault: ({ elementSize }) => ({ type: 'test', params: { width: elementSize?.width ?? 1 } }),
    },
  });
  const keys = getMaskDefinition('test').params.map(({ key }) => key);
  expect(keys).toEqual(['scale', 'feather', 'strokeWidth', 'strokeColor']);
  const build = () => buildDefaultMaskInstance({ maskType: 'test', elementSize: { width: 5, height: 5 } });
  expect(build()).toMatchObject({ type: 'test', params: { width: 5 } });
  expect(build().id).not.toBe(build().id);
  expect(() => getMaskDefinition('none')).toThrow('Unknown mask: none');
});

test.each([
  [0, 11, 100],
  [0, -5, 0],
  [990, 200, 1000],
])('from feather %i, %i pixels along the handle give %i', (startFeather, deltaX, feather) => {
  const drag = { startFeather, deltaX, deltaY: 50, directionX: 1, directionY: 0 };
  expect(computeFeatherUpdate(drag)).toEqual({ feather });
});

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
