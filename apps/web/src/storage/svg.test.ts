/*
 * Checks that an SVG is told from other content whatever prolog precedes its root, and that other
 * files keep their type.
 */
import { expect, test } from 'vitest';
import { isSvg, svgWithType } from './svg.ts';

test.each([
  ['<svg xmlns="http://www.w3.org/2000/svg"/>', true],
  ['\uFEFF<?xml version="1.0"?>\n<!-- drawn by hand -->\n<svg/>', true],
  ['<?xml version="1.0"?><!DOCTYPE svg PUBLIC "a" "b" [ <!ENTITY ns "c"> ]>\n<svg/>', true],
  ['<!DOCTYPE html><html><svg/></html>', false],
  [`${'<!-- -->'.repeat(5000)}<p/>`, false],
])('%#', (text, expected) => expect(isSvg(text)).toBe(expected));

test('only an SVG gets a new type', async () => {
  const typeOf = async (...parts: BlobPart[]) => (await svgWithType(new Blob(parts))).type;
  expect(await typeOf('<?xml version="1.0"?><svg/>')).toBe('image/svg+xml');
  // The first bytes of a PNG precede `<svg`, so the text doesn't start with markup.
  expect(await typeOf(new Uint8Array([0x89, 0x50, 0x4e, 0x47]), '<svg')).toBe('');
});
