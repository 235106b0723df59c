/*
 * Turns one timed caption into the data of a canvas text element. The style is completed with
 * defaults first, because font size and letter spacing decide how many words fit on a line. The
 * text is then wrapped, and the number of its lines gives the rectangle from which both positions
 * are computed. Margins count as shares of the canvas, so the same caption style suits canvases of
 * different sizes.
 */
import { buildTextElement } from '../model/elements/builders.ts';
import { DEFAULTS, FONT_SIZE_SCALE_REFERENCE } from '../model/elements/defaults.ts';
import type { TextElement } from '../model/elements/types.ts';
import type { CanvasSize } from '../model/project/types.ts';
import { getTextVisualRect, type TextLayoutParams, type TextRect } from '../model/text/layout.ts';
import { getTextMeasurementContext, measureTextLayout } from '../model/text/measure.ts';
import { mediaTimeFromSeconds } from '../model/time/media-time.ts';
import type { CaptionChunk } from './caption-chunks.ts';
import type { CaptionPlacement, CaptionStyle } from './caption-style.ts';
import { splitUnspaced } from './words.ts';

const USUAL_FONT_SIZE = 5;
const USUAL_LINE_SHARE = 0.8;
const USUAL_VERTICAL_MARGIN = 0.05;
/** In font sizes. */
const WIDEST_LETTER = 1.25;

/** A caption as a text on the canvas: wrapped to its width and placed at its margin. */
export function buildSubtitleTextElement(input: {
  /** Of the caption in its list, from 0. */
  index: number;
  caption: CaptionChunk;
  canvasSize: CanvasSize;
}): Omit<TextElement, 'id'> {
  const { index, caption, canvasSize } = input;
  const { style = {} } = caption;
  const { placement = {} } = style;
  const look = resolveLook(style);
  // A style may give only some background fields, for example just the switch and the colour;
  // padding, radius and offsets then come from the defaults.
  const background = { ...DEFAULTS.text.background, ...style.background };
  const measure = (content: string) =>
    measureTextLayout({
      text: { ...look, content },
      canvasHeight: canvasSize.height,
      ctx: getTextMeasurementContext(),
    });
  const maxWidth = getMaxLineWidth(placement, canvasSize);
  // Line breaks in the caption are kept, as each line is wrapped on its own. An empty line becomes
  // one empty word and so remains a line.
  const lines = caption.text
    .trim()
    .split(/\r?\n/)
    .map((line) => line.trim().split(/\s+/));
  const fontPixels = (look.fontSize * canvasSize.height) / FONT_SIZE_SCALE_REFERENCE;
  // A cheap upper estimate that saves measuring: 40 characters at 20 pixels without letter spacing
  // count as 40 × 25 = 1000 pixels. Only a line that fails it is really measured.
  const isShort = (line: string) =>
    line.length * (WIDEST_LETTER * fontPixels + look.letterSpacing) <= maxWidth;
  const fits = (line: string) => isShort(line) || measure(line).block.maxWidth <= maxWidth;
  const wrapped = lines.flatMap((words) => wrap(words, fits));
  // There is at least one line, even for an empty text, since split and wrap each yield one. The
  // repeat count below therefore never becomes negative.
  const content = wrapped.join('\n');
  // Measuring letters is what takes the time, and a text is anchored at the side it is aligned to: its place
  // depends only on the number of its lines.
  const rect = getTextVisualRect({ ...measure('\n'.repeat(wrapped.length - 1)), background });
  // Both ends are rounded, not the length: captions that touch must not overlap.
  const startTime = mediaTimeFromSeconds({ seconds: caption.startTime });
  const endTime = mediaTimeFromSeconds({ seconds: caption.startTime + caption.duration });
  return buildTextElement({
    raw: {
      name: `Caption ${index + 1}`,
      duration: endTime - startTime,
      params: {
        ...DEFAULTS.text.element.params,
        ...look,
        content,
        color: style.color ?? '#ffffff',
        'background.enabled': background.enabled,
        'background.color': background.color,
        'background.cornerRadius': background.cornerRadius,
        'background.paddingX': background.paddingX,
        'background.paddingY': background.paddingY,
        'background.offsetX': background.offsetX,
        'background.offsetY': background.offsetY,
        'transform.positionX': placeAcross(rect, look.textAlign, placement, canvasSize),
        'transform.positionY': placeDown(rect, placement, canvasSize),
      },
    },
    startTime,
  });
}

/**
 * The ratio wins over a plain font size, even when it is 0. The other fields use ??, so that a
 * letter spacing of 0 is kept and not replaced by the default.
 */
const resolveLook = (style: CaptionStyle): Required<Omit<TextLayoutParams, 'content'>> => ({
  fontSize:
    style.fontSizeRatioOfPlayHeight === undefined
      ? (style.fontSize ?? USUAL_FONT_SIZE)
      : style.fontSizeRatioOfPlayHeight * FONT_SIZE_SCALE_REFERENCE,
  fontFamily: style.fontFamily ?? 'Arial',
  textAlign: style.textAlign ?? 'center',
  fontWeight: style.fontWeight ?? 'bold',
  fontStyle: style.fontStyle ?? 'normal',
  textDecoration: style.textDecoration ?? 'none',
  letterSpacing: style.letterSpacing ?? DEFAULTS.text.letterSpacing,
  lineHeight: style.lineHeight ?? DEFAULTS.text.lineHeight,
});

function getMaxLineWidth(
  { marginLeftRatio = 0, marginRightRatio = 0 }: CaptionPlacement,
  { width }: CanvasSize,
) {
  // Without side margins a line gets 0.8 of the width: 800 of 1000 pixels. Margins of 0.1 and 0
  // give 900 instead, and margins that add up to more than 1 give 0, not a negative width.
  const hasMargins = marginLeftRatio > 0 || marginRightRatio > 0;
  return width * (hasMargins ? Math.max(0, 1 - marginLeftRatio - marginRightRatio) : USUAL_LINE_SHARE);
}

/** Fills each line with as many words as fit. One that is too wide stays whole, unless it is Chinese or Japanese. */
function wrap(words: readonly string[], fits: (line: string) => boolean): string[] {
  const lines: string[] = [];
  for (const word of words) {
    const parts = splitUnspaced(word);
    // A word is taken apart only if it would not fit even on a line of its own; otherwise it moves
    // to the next line whole.
    for (const [index, part] of (parts.length > 1 && !fits(word) ? parts : [word]).entries()) {
      // Only the first part follows a blank in the caption; the later ones continue the same word.
      // With no line yet this text is meaningless, which is why the length is checked before it is
      // used.
      const longer = `${lines.at(-1)}${index === 0 ? ' ' : ''}${part}`;
      if (lines.length > 0 && fits(longer)) lines[lines.length - 1] = longer;
      else lines.push(part);
    }
  }
  return lines;
}

/** Positions count from the middle of the canvas to the text's anchor. */
function placeAcross(
  rect: TextRect,
  align: TextLayoutParams['textAlign'],
  { marginLeftRatio = 0, marginRightRatio = 0 }: CaptionPlacement,
  { width }: CanvasSize,
): number {
  const left = width * marginLeftRatio;
  const right = width * (1 - marginRightRatio);
  // The rectangle is relative to the anchor, so its edge or middle is subtracted. On a width of
  // 1000 with a left margin of 0.1, centred text whose rectangle is centred on its anchor goes to
  // 550 − 500 = 50.
  const anchor = {
    left: left - rect.left,
    right: right - (rect.left + rect.width),
    center: (left + right) / 2 - (rect.left + rect.width / 2),
  };
  return anchor[align] - width / 2;
}

function placeDown(
  rect: TextRect,
  { verticalAlign = 'bottom', marginVerticalRatio = USUAL_VERTICAL_MARGIN }: CaptionPlacement,
  { height }: CanvasSize,
): number {
  const margin = height * marginVerticalRatio;
  const anchor = {
    top: margin - rect.top,
    middle: height / 2 - (rect.top + rect.height / 2),
    bottom: height - margin - (rect.top + rect.height),
  };
  return anchor[verticalAlign] - height / 2;
}
