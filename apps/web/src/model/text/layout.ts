import { readNumber } from '../../lib/numbers.ts';
import { DEFAULTS, FONT_SIZE_SCALE_REFERENCE } from '../elements/defaults.ts';
import type { ElementParams } from '../params/types.ts';

/** Percent of half the shorter side of a text's background. */
export const CORNER_RADIUS_MIN = 0;
export const CORNER_RADIUS_MAX = 100;

const { letterSpacing, lineHeight, background: BACKGROUND, element } = DEFAULTS.text;
/** The size whose background padding is taken as it is. */
const DEFAULT_FONT_SIZE = element.params.fontSize;

export type TextAlign = 'left' | 'center' | 'right';
export type TextDecoration = 'none' | 'underline' | 'line-through';

export interface TextLayoutParams {
  readonly content: string;
  readonly fontSize: number;
  readonly fontFamily: string;
  readonly fontWeight?: 'bold' | 'normal';
  readonly fontStyle?: 'italic' | 'normal';
  readonly textAlign: TextAlign;
  readonly textDecoration?: TextDecoration;
  readonly letterSpacing?: number;
  readonly lineHeight?: number;
}

/** Paddings and offsets in canvas pixels; the corner radius is a share of half the shorter side, 0 to 100. */
export interface TextBackground {
  readonly enabled: boolean;
  readonly color: string;
  readonly cornerRadius?: number;
  readonly paddingX?: number;
  readonly paddingY?: number;
  readonly offsetX?: number;
  readonly offsetY?: number;
}

/** All lengths in canvas pixels. */
export interface TextLayout {
  readonly scaledFontSize: number;
  readonly fontString: string;
  readonly letterSpacing: number;
  readonly lineHeightPx: number;
  readonly fontSizeRatio: number;
  readonly textAlign: TextAlign;
  readonly textDecoration: TextDecoration;
}

/** The lines together; the first line's middle lies `visualCenterOffset` above the block's. */
export interface TextBlock {
  readonly visualCenterOffset: number;
  readonly height: number;
  readonly maxWidth: number;
}

/** Relative to the text's anchor, before it is scaled and turned. */
export interface TextRect {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

const TEXT_ALIGNS: readonly TextAlign[] = ['left', 'center', 'right'];
const TEXT_DECORATIONS: readonly TextDecoration[] = ['none', 'underline', 'line-through'];

const readText = (value: unknown, fallback: string) => (typeof value === 'string' ? value : fallback);
const readChoice = <Value>(value: unknown, choices: readonly Value[], fallback: Value) =>
  choices.find((choice) => choice === value) ?? fallback;

export function buildTextLayoutParamsFromElement(input: {
  element: { readonly params: ElementParams };
}): TextLayoutParams {
  const { params } = input.element;
  return {
    content: readText(params.content, element.params.content),
    fontSize: readNumber(params.fontSize, DEFAULT_FONT_SIZE),
    fontFamily: readText(params.fontFamily, 'Arial'),
    fontWeight: params.fontWeight === 'bold' ? 'bold' : 'normal',
    fontStyle: params.fontStyle === 'italic' ? 'italic' : 'normal',
    textAlign: readChoice(params.textAlign, TEXT_ALIGNS, 'center'),
    textDecoration: readChoice(params.textDecoration, TEXT_DECORATIONS, 'none'),
    letterSpacing: readNumber(params.letterSpacing, letterSpacing),
    lineHeight: readNumber(params.lineHeight, lineHeight),
  };
}

export function buildTextBackgroundFromElement(input: {
  element: { readonly params: ElementParams };
}): Required<TextBackground> {
  const { params } = input.element;
  return {
    enabled: params['background.enabled'] === true,
    color: readText(params['background.color'], BACKGROUND.color),
    cornerRadius: readNumber(params['background.cornerRadius'], BACKGROUND.cornerRadius),
    paddingX: readNumber(params['background.paddingX'], BACKGROUND.paddingX),
    paddingY: readNumber(params['background.paddingY'], BACKGROUND.paddingY),
    offsetX: readNumber(params['background.offsetX'], BACKGROUND.offsetX),
    offsetY: readNumber(params['background.offsetY'], BACKGROUND.offsetY),
  };
}

/** The family as it stands in a CSS font text. */
export const quoteFontFamily = (family: string) => `"${family.replaceAll('"', '\\"')}"`;

export function resolveTextLayout(input: { text: TextLayoutParams; canvasHeight: number }): TextLayout {
  const { text, canvasHeight } = input;
  const scaledFontSize = (text.fontSize * canvasHeight) / FONT_SIZE_SCALE_REFERENCE;
  const style = text.fontStyle === 'italic' ? 'italic' : 'normal';
  const weight = text.fontWeight === 'bold' ? 'bold' : 'normal';
  return {
    scaledFontSize,
    fontString: `${style} ${weight} ${scaledFontSize}px ${quoteFontFamily(text.fontFamily)}, sans-serif`,
    letterSpacing: text.letterSpacing ?? letterSpacing,
    lineHeightPx: scaledFontSize * (text.lineHeight ?? lineHeight),
    fontSizeRatio: text.fontSize / DEFAULT_FONT_SIZE,
    textAlign: text.textAlign,
    textDecoration: text.textDecoration ?? 'none',
  };
}

export function measureTextBlock(input: {
  lineMetrics: readonly { readonly width: number }[];
  lineHeightPx: number;
}): TextBlock {
  const { lineMetrics, lineHeightPx } = input;
  return {
    visualCenterOffset: ((lineMetrics.length - 1) * lineHeightPx) / 2,
    height: lineMetrics.length * lineHeightPx,
    maxWidth: lineMetrics.reduce((widest, { width }) => Math.max(widest, width), 0),
  };
}

/** Where something of this width begins so that it stands at the anchor as the alignment says. */
export function alignedLeft(textAlign: TextAlign, width: number): number {
  if (textAlign === 'left') return 0;
  return textAlign === 'right' ? -width : -width / 2;
}

interface TextBoxInput {
  readonly textAlign: TextAlign;
  readonly block: TextBlock;
  readonly background: TextBackground;
  readonly fontSizeRatio?: number;
}

const textBox = ({ textAlign, block }: TextBoxInput): TextRect => ({
  left: alignedLeft(textAlign, block.maxWidth),
  top: -block.height / 2,
  width: block.maxWidth,
  height: block.height,
});

export const isPaintedBackground = ({ enabled, color }: TextBackground) =>
  enabled && color !== '' && color !== 'transparent';

/** The box behind the text, or null when none is painted. */
export function getTextBackgroundRect(input: TextBoxInput): TextRect | null {
  const { background, fontSizeRatio = 1 } = input;
  if (!isPaintedBackground(background)) return null;
  const text = textBox(input);
  const paddingX = (background.paddingX ?? BACKGROUND.paddingX) * fontSizeRatio;
  const paddingY = (background.paddingY ?? BACKGROUND.paddingY) * fontSizeRatio;
  return {
    left: text.left - paddingX + (background.offsetX ?? 0),
    top: text.top - paddingY + (background.offsetY ?? 0),
    width: text.width + 2 * paddingX,
    height: text.height + 2 * paddingY,
  };
}

/** The smallest box around the text and its background. */
export function getTextVisualRect(input: TextBoxInput): TextRect {
  const text = textBox(input);
  const behind = getTextBackgroundRect(input);
  if (!behind) return text;
  const left = Math.min(text.left, behind.left);
  const top = Math.min(text.top, behind.top);
  return {
    left,
    top,
    width: Math.max(text.left + text.width, behind.left + behind.width) - left,
    height: Math.max(text.top + text.height, behind.top + behind.height) - top,
  };
}
