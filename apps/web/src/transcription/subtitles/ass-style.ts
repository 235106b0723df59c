/*
 * Translates the raw fields of one ASS style into the caption style used for canvas texts. Sizes
 * and margins become shares of the script's resolution, and colours become CSS. A value that is
 * missing or out of range is mostly left out, so that whoever reads the style applies its own
 * default. A separate check tells whether a style asks for something that this translation drops.
 */
import type { CaptionPlacement, CaptionStyle } from '../caption-style.ts';

/** The values of one line, by the names of its format in lower case. */
export type AssFields = Readonly<Record<string, string | undefined>>;
type Resolution = Readonly<Record<'playresx' | 'playresy', number>>;

const OUTLINED = 1;
const OPAQUE_BOX = 3;
/** Pixels; more lets no two letters stand on the canvas. */
const WIDEST_SPACING = 1000;

/**
 * A missing or unreadable number becomes NaN, which fails every range check below and so counts as
 * not given.
 */
const numberOf = (text = '') => Number.parseFloat(text);
const wholeOf = (text = '') => Number.parseInt(text, 10);
const flagOf = (text?: string) => (Number.isNaN(wholeOf(text)) ? undefined : wholeOf(text) !== 0);
const thousandths = (value: number) => Number(value.toFixed(3));
/** A share of the picture; none for a negative or absurd one. */
const shareOf = (ratio: number) => (ratio >= 0 && ratio < 1 ? ratio : undefined);

export function toCaptionStyle(fields: AssFields, resolution: Resolution): CaptionStyle {
  const [bold, italic] = [flagOf(fields.bold), flagOf(fields.italic)];
  // A size of 36 at a height of 720 gives 0.05. A size of 0 passes shareOf but is dropped by the
  // truthiness test below.
  const size = shareOf(thousandths(numberOf(fields.fontsize) / resolution.playresy));
  const spacing = numberOf(fields.spacing);
  const color = colorOf(fields.primarycolour);
  const box = wholeOf(fields.borderstyle) === OPAQUE_BOX && colorOf(fields.backcolour);
  // Numbered as the keys of a numeric keypad.
  const alignment = wholeOf(fields.alignment);
  // Alignment 7 gives key 6: row 2 is the top and column 0 the left. Anything outside 1 to 9
  // becomes key 1, bottom centre.
  const key = alignment >= 1 && alignment <= 9 ? alignment - 1 : 1;
  const verticalAlign = (['bottom', 'middle', 'top'] as const)[Math.floor(key / 3)];
  // Later spreads win, so a style with both strikeout and underline is shown underlined.
  return {
    ...(fields.fontname && { fontFamily: fields.fontname }),
    ...(size && { fontSizeRatioOfPlayHeight: size }),
    ...(color && { color: color.css }),
    ...(bold !== undefined && { fontWeight: bold ? 'bold' : 'normal' }),
    ...(italic !== undefined && { fontStyle: italic ? 'italic' : 'normal' }),
    ...(flagOf(fields.strikeout) && { textDecoration: 'line-through' }),
    ...(flagOf(fields.underline) && { textDecoration: 'underline' }),
    ...(Math.abs(spacing) < WIDEST_SPACING && { letterSpacing: spacing }),
    ...(box && { background: { enabled: box.isVisible, color: box.isVisible ? box.css : 'transparent' } }),
    textAlign: (['left', 'center', 'right'] as const)[key % 3],
    placement: { verticalAlign, ...marginsOf(fields, resolution) },
  };
}

function marginsOf(fields: AssFields, { playresx, playresy }: Resolution): CaptionPlacement {
  const marginLeftRatio = shareOf(numberOf(fields.marginl) / playresx);
  const marginRightRatio = shareOf(numberOf(fields.marginr) / playresx);
  // Side margins are valid only together: 700 and 700 of 1280 would leave no room for text, so
  // both are dropped.
  const leavesRoom = (marginLeftRatio ?? 0) + (marginRightRatio ?? 0) < 1;
  return {
    ...(leavesRoom && { marginLeftRatio, marginRightRatio }),
    marginVerticalRatio: shareOf(numberOf(fields.marginv) / playresy),
  };
}

/** Written as &H and pairs for transparency, blue, green and red. */
function colorOf(text = ''): { css: string; isVisible: boolean } | undefined {
  const digits = /^(?:&?h)?([\da-f]{1,8})$/i.exec(text)?.[1];
  if (!digits) return undefined;
  // Leading zeros may be absent: A5FF is padded to 0000a5ff, which splits into alpha 00 and the
  // pairs 00, a5, ff, reversed to #ffa500.
  const [alpha, ...bgr] = digits.toLowerCase().padStart(8, '0').match(/../g) as string[];
  const rgb = bgr.reverse();
  if (alpha === '00') return { css: `#${rgb.join('')}`, isVisible: true };
  // The pair states transparency, not opacity: 80 is 128, so the opacity is 1 − 128 / 255 = 0.498.
  const opacity = thousandths(1 - Number(`0x${alpha}`) / 255);
  return {
    css: `rgba(${rgb.map((pair) => Number(`0x${pair}`)).join(', ')}, ${opacity})`,
    isVisible: opacity > 0,
  };
}

/**
 * An absent outline, shadow, angle or scale is NaN here, and comparing NaN with > gives false, so
 * it raises no warning.
 */
export const hasUnsupportedFeatures = (fields: AssFields): boolean =>
  ![OUTLINED, OPAQUE_BOX].includes(wholeOf(fields.borderstyle)) ||
  [fields.outline, fields.shadow].some((width) => numberOf(width) > 0) ||
  Math.abs(numberOf(fields.angle)) > 0 ||
  [fields.scalex, fields.scaley].some((percent) => Math.abs(numberOf(percent) - 100) > 0) ||
  Boolean(flagOf(fields.underline) && flagOf(fields.strikeout));
