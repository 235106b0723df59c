/** Colours are keyed in linear light: halfway between two of them lies the mixture that the eye expects. */
import { converter, parse } from 'culori';
import { clamp } from '../../lib/numbers.ts';
import type { LinearRgba } from './types.ts';

const toRgb = converter('rgb');
const share = (value: number) => clamp({ value, min: 0, max: 1 });

/** The transfer functions of sRGB. */
const decode = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4);
const encode = (value: number) => (value <= 0.0031308 ? 12.92 * value : 1.055 * value ** (1 / 2.4) - 0.055);

export function parseColorToLinearRgba({ color }: { color: string }): LinearRgba | null {
  // The parser also takes hex digits without their "#", which are no colour in CSS.
  const rgb = /^[\da-f]+$/i.test(color) ? undefined : toRgb(parse(color));
  if (!rgb) return null;
  const { r = 0, g = 0, b = 0, alpha = 1 } = rgb;
  return { r: decode(r), g: decode(g), b: decode(b), a: share(alpha) };
}

const hex = (value: number) =>
  Math.round(share(value) * 255)
    .toString(16)
    .padStart(2, '0');

export function formatLinearRgba({ color }: { color: LinearRgba }): string {
  const digits = [color.r, color.g, color.b].map((value) => hex(encode(share(value)))).join('');
  return `#${digits}${color.a < 1 ? hex(color.a) : ''}`;
}
