/*
 * Pins down how colour text is read, how opacity is packed into digits and how each format is
 * shown and read back.
 */
import { expect, test } from 'vitest';
import {
  type ColorFormat,
  formatColor,
  parseColor,
  readColorText,
  readDigits,
  withAlpha,
} from './color-text.ts';

// The gradient isn't a colour by itself, so its first "#" digits count. Five digits are no valid
// hex length and give null.
test.each([
  ['color: #F80 !important;', 'ff8800'],
  ['rgb(255 0 0 / 50%)', 'ff000080'],
  ['background: linear-gradient(to right, #22d3ee, #0ea5e9)', '22d3ee'],
  ['  Red ;', 'ff0000'],
  ['0f0', '00ff00'],
  ['00FF0040', '00ff0040'],
  ['12345', null],
  ['hello', null],
])('%s reads as %s', (text, digits) => {
  expect(readColorText(text)).toBe(digits);
});

// 0.01 becomes 2.55, rounded to 3 and padded to "03".
test('the alpha pair is read, kept and left out when nothing shows through', () => {
  expect(readDigits('FF000080')).toEqual({ color: 'ff0000', alpha: 128 / 255 });
  expect(withAlpha('ff0000', 128 / 255)).toBe('ff000080');
  expect(withAlpha('ff0000', 0.01)).toBe('ff000003');
  expect(withAlpha('ff0000', 1)).toBe('ff0000');
  expect(readDigits('Zebra')).toEqual({ color: 'zebra', alpha: 1 });
});

// This orange survives the rounding: its hue of about 30.1 is shown as 30, and still reads back as
// the same digits.
test.each<[ColorFormat, string]>([
  ['hex', 'ff8000'],
  ['rgb', '255, 128, 0'],
  ['hsl', '30, 100%, 50%'],
  ['hsv', '30, 100%, 100%'],
])('%s shows an orange as %s and reads it back', (format, text) => {
  expect(formatColor('ff8000', format)).toBe(text);
  expect(parseColor(text, format)).toBe('ff8000');
});

test('a half-typed entry gives nothing; another notation is still understood', () => {
  expect(parseColor('255, 128', 'rgb')).toBeNull();
  expect(parseColor('255, x, 0', 'rgb')).toBeNull();
  expect(parseColor('#0f0', 'hsl')).toBe('00ff00');
});
