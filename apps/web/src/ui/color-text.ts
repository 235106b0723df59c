/*
 * Translates between colour digits, hue-saturation-value and the text people type or paste, using
 * culori to parse and format. Digits are the common form: the readers end in them and
 * `formatColor` starts from them. A typed colour is first tried as the numbers of its format, then
 * as free text. Text that can't be read gives null.
 */
import { converter, formatHex, formatHex8, type Hsv, parse } from 'culori';

/**
 * Colours as the editor's panels pass them around: "ff8000", or "ff800080" when something shows through.
 * Callers may use capitals; what is made here is in lower case.
 */
export type ColorDigits = string;

const toHsv = converter('hsv');
const toHsl = converter('hsl');
const toRgb = converter('rgb');

export interface ReadColor {
  /** Six digits. */
  readonly color: ColorDigits;
  /**
   * From 0 (invisible) to 1 (opaque).
   */
  readonly alpha: number;
}

export function readDigits(value: ColorDigits): ReadColor {
  const parsed = parse(`#${value}`);
  // Unreadable digits don't throw: the first six characters are kept in lower case and count as
  // opaque.
  if (!parsed) return { color: value.slice(0, 6).toLowerCase(), alpha: 1 };
  return { color: formatHex(parsed).slice(1), alpha: parsed.alpha ?? 1 };
}

/**
 * Expects six digits, since the pair is simply appended. An opacity of 0.5 is 127.5, rounded to
 * 128, so "80" is added.
 */
export function withAlpha(color: ColorDigits, alpha: number): ColorDigits {
  if (alpha >= 1) return color;
  const pair = Math.round(alpha * 255).toString(16);
  return color + pair.padStart(2, '0');
}

export interface HueSaturationValue {
  /** Degrees. */
  readonly h: number;
  /**
   * Saturation and value run from 0 to 1.
   */
  readonly s: number;
  readonly v: number;
}

export function digitsToHsv(color: ColorDigits): HueSaturationValue {
  // culori leaves the hue of a grey undefined; it becomes 0 here. Unreadable digits count as
  // black.
  const { h = 0, s, v } = toHsv(`#${color}`) ?? { s: 0, v: 0 };
  return { h, s, v };
}

export const hsvToDigits = (hsv: HueSaturationValue): ColorDigits =>
  formatHex({ mode: 'hsv', ...hsv } satisfies Hsv).slice(1);

/** Reads what people paste: a name, hex digits, a functional form or a whole style declaration. */
export function readColorText(text: string): ColorDigits | null {
  const trimmed = text
    .trim()
    .replace(/\s*!important\s*/gi, '')
    .replace(/(?:;\s*)+$/, '')
    .trim();
  // Drops a property name such as "color:". A bracket before the first colon prevents the cut, so
  // functional forms stay whole.
  const value = /^[^(:]*:(.*)$/s.exec(trimmed)?.[1]?.trim() ?? trimmed;
  // Searches the whole text for the last resort below, which finds the first "#" colour inside a
  // gradient.
  const hidden = /#([0-9a-f]{3,8})\b/i.exec(text)?.[0];
  const parsed =
    parse(value) ??
    (/^[0-9a-f]{3,8}$/i.test(value) ? parse(`#${value}`) : undefined) ??
    (hidden && parse(hidden));
  if (!parsed) return null;
  return ((parsed.alpha ?? 1) < 1 ? formatHex8(parsed) : formatHex(parsed)).slice(1);
}

export const COLOR_FORMATS = ['hex', 'rgb', 'hsl', 'hsv'] as const;
export type ColorFormat = (typeof COLOR_FORMATS)[number];

const percent = (fraction: number) => `${Math.round(fraction * 100)}%`;

/** What a text field shows for a colour. */
export function formatColor(value: ColorDigits, format: ColorFormat): string {
  const parsed = parse(`#${value}`);
  // Hex shows the digits as they came, opacity included; the other formats show three numbers
  // without it.
  if (!parsed || format === 'hex') return value;
  if (format === 'rgb') {
    const { r, g, b } = toRgb(parsed);
    return [r, g, b].map((channel) => Math.round(channel * 255)).join(', ');
  }
  if (format === 'hsl') {
    const { h = 0, s, l } = toHsl(parsed);
    return [Math.round(h), percent(s), percent(l)].join(', ');
  }
  const { h = 0, s, v } = toHsv(parsed);
  return [Math.round(h), percent(s), percent(v)].join(', ');
}

/** Reads a typed colour by the field's format, else as any colour text. */
export function parseColor(text: string, format: ColorFormat): ColorDigits | null {
  // The numbers go first; a name or hex digits fail there and are still read as free text.
  return (format === 'hex' ? null : parseNumbers(text, format)) ?? readColorText(text);
}

function parseNumbers(text: string, format: Exclude<ColorFormat, 'hex'>): ColorDigits | null {
  // Parsing stops at the first character that isn't part of a number, so "50%" gives 50.
  const [a, b, c, ...more] = text
    .split(',')
    .map((part) => (format === 'rgb' ? Number.parseInt(part, 10) : Number.parseFloat(part)));
  if (a === undefined || b === undefined || c === undefined) return null;
  if ([a, b, c, ...more].some(Number.isNaN)) return null;
  // culori wants channels from 0 to 1 and clamps them when formatting, so 300 counts as 255.
  if (format === 'rgb') return formatHex({ mode: 'rgb', r: a / 255, g: b / 255, b: c / 255 }).slice(1);
  if (format === 'hsl') return formatHex({ mode: 'hsl', h: a, s: b / 100, l: c / 100 }).slice(1);
  return formatHex({ mode: 'hsv', h: a, s: b / 100, v: c / 100 }).slice(1);
}
