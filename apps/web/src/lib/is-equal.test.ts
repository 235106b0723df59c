import { expect, it } from 'vitest';
import { isEqual } from './is-equal.ts';

it('compares records and lists by what they hold, files by identity', () => {
  const file = new File([], 'a');
  expect(isEqual({ a: [1, { b: Number.NaN, file }] }, { a: [1, { b: Number.NaN, file }] })).toBe(true);
  expect(isEqual({ file }, { file: new File([], 'a') })).toBe(false);
  expect(isEqual({ a: undefined }, { b: undefined })).toBe(false);
  expect(isEqual([1], { 0: 1 })).toBe(false);
});
