/*
 * Converts colours between hex text, hue-based values and channels from 0 to 1, on which the grade
 * and LUT code build.
 */
import { clamp01 } from '../../lib/numbers.ts';

/** From 0 to 1. */
export type Rgb = readonly [red: number, green: number, blue: number];
export type Channel = 0 | 1 | 2;

export const eachChannel = (value: (channel: Channel) => number): Rgb => [value(0), value(1), value(2)];

export const lumaOf = ([red, green, blue]: Rgb): number => 0.2126 * red + 0.7152 * green + 0.0722 * blue;

/** Six hex digits, with or without "#". */
export function hexToRgb(text: unknown): Rgb | null {
  // Short forms such as "#fff" do not match and give null.
  const digits = typeof text === 'string' && /^#?([\da-f]{6})$/i.exec(text.trim())?.[1];
  return digits ? eachChannel((at) => Number.parseInt(digits.slice(2 * at, 2 * at + 2), 16) / 255) : null;
}

const toDigits = (value: number) =>
  Math.round(255 * clamp01(value))
    .toString(16)
    .padStart(2, '0');

export const rgbToHex = (color: Rgb): string => `#${color.map(toDigits).join('')}`;

/** All from 0 to 1; hues wrap round. */
export function hslToRgb(hue: number, saturation: number, lightness: number): Rgb {
  const reach = Math.max(0, saturation) * Math.min(lightness, 1 - lightness);
  return eachChannel((channel) => {
    const turned = hue - channel / 3;
    const hour = 12 * (turned - Math.floor(turned));
    // Each channel reads the same wave a third of a turn apart. Hue 1/3 puts green at hour 0,
    // which gives 1, and red and blue at 4 and 8, which give 0.
    return lightness - reach * Math.max(-1, Math.min(hour - 3, 9 - hour, 1));
  });
}
