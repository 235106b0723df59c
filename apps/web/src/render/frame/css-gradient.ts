/** Reads the gradients of a CSS background as far as a canvas can draw them; null for all other text. */

export interface Length {
  readonly value: number;
  readonly unit: '%' | 'px' | 'em';
}

export interface ParsedStop {
  readonly color: string;
  readonly position?: Length;
}

/** A coordinate of a gradient's centre: a length, or where the keyword lies on its axis. */
export type Coordinate = Length | { readonly share: number };

export type Extent = 'closest-side' | 'closest-corner' | 'farthest-side' | 'farthest-corner';

export type ParsedGradient =
  | { readonly kind: 'linear'; readonly degrees: number; readonly stops: readonly ParsedStop[] }
  | {
      readonly kind: 'radial';
      readonly isCircle: boolean;
      readonly size: Extent | readonly Length[];
      readonly center: { readonly x?: Coordinate; readonly y?: Coordinate };
      readonly stops: readonly ParsedStop[];
    };

/** Cuts a text at a separator, but not inside parentheses. Empty parts are left out. */
export function splitOutside(text: string, separator: RegExp): string[] {
  let depth = 0;
  const parts = [''];
  for (const character of text) {
    if (character === '(') depth++;
    if (character === ')') depth = Math.max(0, depth - 1);
    if (depth === 0 && separator.test(character)) parts.push('');
    else parts[parts.length - 1] += character;
  }
  return parts.map((part) => part.trim()).filter(Boolean);
}

const GRADIENT = /^(?:-(?:webkit|o|ms|moz)-)?(?:repeating-)?(linear|radial)-gradient\((.*)\)$/is;
const COLOR = /^(?:#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})|[a-z]+|(?:rgba?|hsla?|var)\([^()]+\))$/i;
const LENGTH = /^([+-]?(?:\d+\.?\d*|\.\d+))(%|px|em)$/i;
const ANGLE = /^([+-]?(?:\d+\.?\d*|\.\d+))(deg|rad)$/i;
/** Distances that stand where a length may stand, but are not measured. */
const OTHER_DISTANCE = /^(?:calc\(.*\)|[+-]?(?:\d+\.?\d*|\.\d+)[a-z]*)$/i;

const SIDES: Readonly<Record<string, { x?: number; y?: number }>> = {
  left: { x: -1 },
  right: { x: 1 },
  top: { y: -1 },
  bottom: { y: 1 },
};
const EXTENTS: Readonly<Record<string, Extent>> = {
  'closest-side': 'closest-side',
  'closest-corner': 'closest-corner',
  'farthest-side': 'farthest-side',
  'farthest-corner': 'farthest-corner',
  contain: 'farthest-corner',
  cover: 'farthest-corner',
};

function parseLength(text: string): Length | undefined {
  const [, value, unit] = LENGTH.exec(text) ?? [];
  return unit ? { value: Number(value), unit: unit.toLowerCase() as Length['unit'] } : undefined;
}

function parseStop(text: string): ParsedStop | null {
  const [color = '', position, ...rest] = splitOutside(text, /\s/);
  if (!COLOR.test(color) || rest.length > 0) return null;
  if (position === undefined) return { color };
  const length = parseLength(position);
  return length || OTHER_DISTANCE.test(position) ? { color, position: length } : null;
}

/** Degrees, 0 upwards, clockwise; undefined when the text is no direction. */
function parseDirection(text: string): number | undefined {
  const [, value, unit] = ANGLE.exec(text) ?? [];
  if (unit) return unit.toLowerCase() === 'rad' ? (Number(value) * 180) / Math.PI : Number(value);
  const words = text.toLowerCase().split(/\s+/);
  const isTowards = words[0] === 'to';
  const sides = words.slice(isTowards ? 1 : 0).map((word) => SIDES[word]);
  if (sides.length === 0 || sides.includes(undefined)) return undefined;
  const { x = 0, y = 0 } = Object.assign({}, ...sides);
  // Older texts name the side where the gradient begins.
  const sign = isTowards ? 1 : -1;
  return ((Math.atan2(x * sign, -y * sign) * 180) / Math.PI + 360) % 360;
}

function parseCenter(words: readonly string[]): { x?: Coordinate; y?: Coordinate } | null {
  if (words.length === 0 || words.length > 2) return null;
  const isVertical = (word?: string) => word === 'top' || word === 'bottom';
  const isHorizontal = (word?: string) => word === 'left' || word === 'right';
  const [first, second] = words;
  const isSwapped = isVertical(first) || isHorizontal(second);
  const [x, y] = isSwapped ? [second, first] : [first, second];
  if (isVertical(x) || isHorizontal(y)) return null;
  const read = (word: string | undefined): Coordinate | null | undefined => {
    if (word === undefined) return undefined;
    const side = SIDES[word];
    if (side) return { share: ((side.x ?? side.y ?? 0) + 1) / 2 };
    if (word === 'center' || word.startsWith('calc(')) return { share: 0.5 };
    return parseLength(word) ?? null;
  };
  const center = { x: read(x), y: read(y) };
  return center.x === null || center.y === null
    ? null
    : { x: center.x ?? undefined, y: center.y ?? undefined };
}

/** Shape, size and centre; null when the text is none of these. */
function parseRadialShape(text: string) {
  const words = splitOutside(text.toLowerCase(), /\s/);
  const at = words.indexOf('at');
  const form = at < 0 ? words : words.slice(0, at);
  const isCircle = form.includes('circle');
  const sizes = form.filter((word) => word !== 'circle' && word !== 'ellipse');
  const [extent] = sizes.map((word) => EXTENTS[word]);
  const lengths = sizes.flatMap((word) => parseLength(word) ?? []);
  const isForm = sizes.length === (extent ? 1 : lengths.length) && sizes.length <= 2;
  if (isForm) {
    const center = at < 0 ? {} : parseCenter(words.slice(at + 1));
    return center && { isCircle, size: extent ?? (lengths.length > 0 ? lengths : DEFAULT_EXTENT), center };
  }
  // Older texts give the centre alone, without "at".
  const center = at < 0 ? parseCenter(words) : null;
  return center && { isCircle: false, size: DEFAULT_EXTENT, center };
}
const DEFAULT_EXTENT: Extent = 'farthest-corner';

export function parseCssGradient(text: string): ParsedGradient | null {
  const [, kind, content = ''] = GRADIENT.exec(text.trim().replace(/\s*;$/, '')) ?? [];
  const parts = splitOutside(content, /,/);
  const [first = ''] = parts;
  if (kind === undefined || first === '') return null;
  const isLinear = kind.toLowerCase() === 'linear';
  const degrees = isLinear ? parseDirection(first) : undefined;
  const shape = isLinear ? null : parseRadialShape(first);
  let rest = degrees === undefined && !shape ? parts : parts.slice(1);
  // Older texts describe the shape in a second part.
  if (shape && rest[0] && parseRadialShape(rest[0])) rest = rest.slice(1);
  const stops = rest.map(parseStop);
  if (stops.length === 0 || stops.includes(null)) return null;
  const known = stops.filter((stop) => stop !== null);
  if (isLinear) return { kind: 'linear', degrees: degrees ?? 180, stops: known };
  return { kind: 'radial', isCircle: false, size: DEFAULT_EXTENT, center: {}, ...shape, stops: known };
}
