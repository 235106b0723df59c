/*
 * Pins down the behaviour that panels and stored projects lean on: the order and number of the
 * definitions, their defaults, and how values are read and written. The counts and positions are
 * written out as numbers, so adding or moving a visual parameter means adjusting them here. The
 * tests share one definition, `opacity`, and otherwise build their own data.
 */
import { expect, test } from 'vitest';
import { DEFAULTS } from '../elements/defaults.ts';
import { DefinitionRegistry } from './definition-registry.ts';
import {
  buildDefaultParamValues,
  getBuiltInElementParams,
  getElementParam,
  readElementParamValue,
  writeElementParamValue,
} from './element-params.ts';
import type { ParamDefinition } from './types.ts';

const opacity = getElementParam({ element: { type: 'image' }, key: 'opacity' }) as ParamDefinition;

test('a registry keeps the first place of a key that is registered again', () => {
  const registry = new DefinitionRegistry<number>('effect');
  registry.register({ key: 'a', definition: 1 });
  registry.register({ key: 'b', definition: 2 });
  registry.register({ key: 'a', definition: 3 });
  // Setting an existing `Map` key replaces its value but keeps its place, so 3 stands before 2.
  expect(registry.getAll()).toEqual([3, 2]);
  // A plain object used as the store would find the inherited `toString`.
  expect(registry.has('toString')).toBe(false);
  expect(() => registry.get('c')).toThrow('Unknown effect: c');
});

test('each kind of clip has its values in the order of the panel', () => {
  const keys = (type: Parameters<typeof getBuiltInElementParams>[0]['type']) =>
    getBuiltInElementParams({ type }).map(({ key }) => key);
  // 10 transform and mosaic values, 61 of the colour grade, and 14 from chroma key to blend mode.
  expect(keys('image')).toHaveLength(85);
  expect(keys('video')).toEqual([...keys('image'), 'volume', 'muted']);
  // The text's own values come first, so the shared visual ones are the last 85.
  expect(keys('text').slice(-85)).toEqual(keys('image'));
  expect(keys('effect')).toEqual([]);
  expect(keys('image').slice(9, 11)).toEqual(['mosaic.blockSize', 'color.enabled']);
  expect(keys('image').filter((key) => key.startsWith('color.'))).toHaveLength(61);
  // Keys share one flat map, so a duplicate would make two controls overwrite each other.
  expect(new Set(keys('text')).size).toBe(keys('text').length);
});

test('the template of a new text agrees with the defaults of its values', () => {
  const values = buildDefaultParamValues(getBuiltInElementParams({ type: 'text' }));
  // `toMatchObject` lets the built values hold more keys than the template, but each key of the
  // template must agree.
  expect(values).toMatchObject(DEFAULTS.text.element.params);
});

test('a value without a key of its own reads as the default, a stored zero as zero', () => {
  const read = (params?: Record<string, number>) =>
    readElementParamValue({ element: { params }, param: opacity });
  expect([read({}), read({ opacity: 0 }), read(undefined)]).toEqual([1, 0, null]);
  const element = { id: 'a', params: { opacity: 1, volume: 3 } };
  expect(writeElementParamValue({ element, param: opacity, value: 0.5 }).params).toEqual({
    opacity: 0.5,
    volume: 3,
  });
  // The write must leave the original element untouched.
  expect(element.params.opacity).toBe(1);
});

test('what belongs to a switch is shown only while it is on', () => {
  const color = getElementParam({ element: { type: 'text' }, key: 'background.color' });
  expect(color?.dependencies).toEqual([{ param: 'background.enabled', equals: true }]);
});
