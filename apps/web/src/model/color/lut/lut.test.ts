/*
 * Checks both LUT parsers from text to looked-up colour. Most cases send the same colour, 0.25,
 * 0.5 and 0.75, through parseLut and applyLut, so an error in domain, scale or row order shows up
 * as a wrong channel. Broken files are matched by their exact message, line number included.
 */
import { expect, it } from 'vitest';
import { INVERTING_CUBE } from '../../../../testing/luts.ts';
import type { Rgb } from '../rgb.ts';
import { applyLut } from './apply.ts';
import { lutFormatFromPath, parseLut } from './parse.ts';

/**
 * Lets a case be written on one line, and has the parsers meet Windows line ends.
 */
const lines = (text: string) => text.replaceAll(' / ', '\r\n');
/** Changes nothing, with blue running fastest. */
const rows3dl = (size: number, step: number) =>
  Array.from({ length: size ** 3 }, (_, row) =>
    [2, 1, 0].map((axis) => step * (Math.floor(row / size ** axis) % size)).join(' '),
  ).join('\n');

// With a domain up to 0.5, 1 and 2 the colour becomes 0.5, 0.5 and 0.375 before it is inverted,
// hence 0.625 for blue. In the uneven mesh, green is 127.5, a third of the way from 63.75 to 255,
// so it lies at (1 + 1/3) / 2 = 2/3.
it.each<[string, string, Rgb]>([
  ['a cube', INVERTING_CUBE, [0.75, 0.5, 0.25]],
  ['a domain', `DOMAIN_MAX 0.5 1 2 # bright / VENDOR x / ${INVERTING_CUBE}`, [0.5, 0.5, 0.625]],
  ['a shaper', '\uFEFFLUT_1D_SIZE 3 / LUT_1D_INPUT_RANGE 0 2 / 0 0 1 / 1f 0.5 0 / 1 1 0', [0.25, 0.25, 0.25]],
  [
    'a shaper before a cube',
    `DOMAIN_MAX 2 2 2 / LUT_1D_SIZE 2 / ${INVERTING_CUBE.replace('\n', ' / 0 0 0 / 1 1 1 / ')}`,
    [0.875, 0.75, 0.625],
  ],
  ['an even mesh', `3DMESH / 0 512 1023 / ${rows3dl(3, 2000)}`, [1000 / 4095, 2000 / 4095, 3000 / 4095]],
  ['a named depth', `Mesh 1 10 / 0 255 / ${rows3dl(2, 204.6)}`, [0.05, 0.1, 0.15]],
  ['an uneven mesh', `0 63.75 255 / ${rows3dl(3, 0.5)}`, [0.5, 2 / 3, 5 / 6]],
])('looks a colour up in %s', (_, text, color) =>
  expect(applyLut(parseLut(lines(text)), [0.25, 0.5, 0.75])).toEqual(
    color.map((value) => expect.closeTo(value, 3)),
  ),
);

it('reads a title and a format', () => {
  expect(parseLut(`TITLE "Warm day" # by us\n${INVERTING_CUBE}`).title).toBe('Warm day');
  expect(['Grade.CUBE', 'a.b.3dl', 'notes.txt'].map(lutFormatFromPath)).toEqual(['cube', '3dl', undefined]);
});

it.each([
  ['cube', 'LUT_1D_SIZE 2 / 0 0 0 /  / TITLE x', 'line 4: keyword after table data'],
  ['cube', 'LUT_1D_SIZE 1', 'line 1: LUT_1D_SIZE must be 2–65536'],
  ['cube', 'LUT_3D_SIZE', 'line 1: LUT_3D_SIZE must be 2–256'],
  ['cube', 'DOMAIN_MIN 0 0', 'line 1: DOMAIN_MIN needs 3 values'],
  ['cube', 'LUT_3D_INPUT_RANGE 1 1', 'line 1: LUT_3D_INPUT_RANGE maximum must exceed its minimum'],
  ['cube', '0 0', 'line 1: data rows need 3 values'],
  ['cube', '0 1e999 0', 'not a finite number: "1e999"'],
  ['cube', '', 'no LUT_1D_SIZE or LUT_3D_SIZE'],
  ['cube', 'LUT_3D_SIZE 256 / 0 0 0', 'expected 16777216 table rows, found 1'],
  ['cube', `DOMAIN_MIN 0 1 0 / ${INVERTING_CUBE}`, 'DOMAIN_MAX must exceed DOMAIN_MIN'],
  ['3dl', '# no more / 5', 'line 2: expected the input mesh line'],
  ['3dl', 'LUT8', 'empty .3dl'],
  ['3dl', '1 '.repeat(257), 'input mesh must have 2–256 values, found 257'],
  ['3dl', '0 255 / 0 0 0', 'expected 2³ = 8 rows, found 1'],
  ['3dl', `9 9 / ${rows3dl(2, 1)}`, 'input mesh must increase'],
])('refuses a broken .%s (%#)', (format, text, message) =>
  expect(() => parseLut(lines(text), format)).toThrow(new Error(message)),
);
