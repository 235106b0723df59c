/** Colours are keyed in linear light: halfway between two of them lies the mixture that the eye expects. */
import { converter, formatHex, formatHex8, parse } from 'culori';
import { clamp01 } from '../../lib/numbers.ts';
import type { LinearRgba } from './types.ts';

const toLinear = converter('lrgb');

export function parseColorToLinearRgba({ color }: { color: string }): LinearRgba | null {
  // The parser also takes hex digits without their "#", which are no colour in CSS.
  const light = /^[\da-f]+$/i.test(color) ? undefined : toLinear(parse(color));
  if (!light) return null;
  const { r = 0, g = 0, b = 0, alpha = 1 } = light;
  return { r, g, b, a: clamp01(alpha) };
}

export function formatLinearRgba({ color }: { color: LinearRgba }): string {
  const { r, g, b, a: alpha } = color;
  return (alpha < 1 ? formatHex8 : formatHex)({ mode: 'lrgb', r, g, b, alpha });
}
