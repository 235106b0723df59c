import type { ElementAnimations } from '../animation/types.ts';
import { resolveNumberAtTime } from '../animation/values.ts';
import { readTextDecorFromParams, resolveTextDecorPx, type TextDecorPx } from '../elements/text-decor.ts';
import type { DrawingContext } from '../graphics/types.ts';
import type { ElementParams } from '../params/types.ts';
import type { MediaTime } from '../time/types.ts';
import {
  buildTextBackgroundFromElement,
  buildTextLayoutParamsFromElement,
  getTextVisualRect,
  measureTextBlock,
  resolveTextLayout,
  type TextBackground,
  type TextBlock,
  type TextLayout,
  type TextLayoutParams,
  type TextRect,
} from './layout.ts';

export interface MeasuredTextLayout extends TextLayout {
  readonly lines: readonly string[];
  readonly lineMetrics: readonly TextMetrics[];
  readonly block: TextBlock;
}

export interface MeasuredTextElement extends MeasuredTextLayout {
  readonly resolvedBackground: Required<TextBackground>;
  readonly resolvedDecor: TextDecorPx;
  readonly visualRect: TextRect;
}

let sharedContext: DrawingContext | null = null;

/** The page's one context for measuring. */
export function getTextMeasurementContext(): DrawingContext {
  sharedContext ??=
    typeof OffscreenCanvas === 'undefined'
      ? document.createElement('canvas').getContext('2d')
      : new OffscreenCanvas(1, 1).getContext('2d');
  if (!sharedContext) throw new Error('Failed to create text measurement context');
  return sharedContext;
}

export function setCanvasLetterSpacing(input: { ctx: DrawingContext; letterSpacingPx: number }): void {
  if ('letterSpacing' in input.ctx) input.ctx.letterSpacing = `${input.letterSpacingPx}px`;
}

export function measureTextLayout(input: {
  text: TextLayoutParams;
  canvasHeight: number;
  ctx: DrawingContext;
}): MeasuredTextLayout {
  const { text, ctx } = input;
  const layout = resolveTextLayout(input);
  const lines = text.content.split('\n');
  ctx.save();
  ctx.font = layout.fontString;
  ctx.textBaseline = 'middle';
  setCanvasLetterSpacing({ ctx, letterSpacingPx: layout.letterSpacing });
  const lineMetrics = lines.map((line) => ctx.measureText(line));
  ctx.restore();
  const block = measureTextBlock({ lineMetrics, lineHeightPx: layout.lineHeightPx });
  return { ...layout, lines, lineMetrics, block };
}

/** A text as it stands at a time; only its background's box is animated. */
export function measureTextElement(input: {
  element: { readonly params: ElementParams; readonly animations?: ElementAnimations };
  canvasHeight: number;
  localTime: MediaTime;
  ctx: DrawingContext;
}): MeasuredTextElement {
  const { element, canvasHeight, localTime, ctx } = input;
  const measured = measureTextLayout({
    text: buildTextLayoutParamsFromElement({ element }),
    canvasHeight,
    ctx,
  });
  const background = buildTextBackgroundFromElement({ element });
  const atTime = (key: 'paddingX' | 'paddingY' | 'offsetX' | 'offsetY' | 'cornerRadius') =>
    resolveNumberAtTime({
      baseValue: background[key],
      animations: element.animations,
      propertyPath: `background.${key}`,
      localTime,
    });
  const resolvedBackground = {
    ...background,
    paddingX: atTime('paddingX'),
    paddingY: atTime('paddingY'),
    offsetX: atTime('offsetX'),
    offsetY: atTime('offsetY'),
    cornerRadius: atTime('cornerRadius'),
  };
  return {
    ...measured,
    resolvedBackground,
    resolvedDecor: resolveTextDecorPx({ decor: readTextDecorFromParams(element), canvasHeight }),
    visualRect: getTextVisualRect({ ...measured, background: resolvedBackground }),
  };
}
