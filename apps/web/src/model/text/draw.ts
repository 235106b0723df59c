import { clamp } from '../../lib/numbers.ts';
import type { TextDecorPx } from '../elements/text-decor.ts';
import type { DrawingContext } from '../graphics/types.ts';
import {
  alignedLeft,
  CORNER_RADIUS_MAX,
  CORNER_RADIUS_MIN,
  getTextBackgroundRect,
  type TextAlign,
  type TextBackground,
  type TextDecoration,
} from './layout.ts';
import { type MeasuredTextLayout, setCanvasLetterSpacing } from './measure.ts';

interface DecorationInput {
  ctx: DrawingContext;
  textDecoration?: TextDecoration;
  lineWidth: number;
  lineY: number;
  metrics: Partial<Pick<TextMetrics, 'actualBoundingBoxAscent' | 'actualBoundingBoxDescent'>>;
  scaledFontSize: number;
  textAlign: TextAlign;
}

/** Underlines or strikes through one line, in the context's fill colour. */
export function drawTextDecoration(input: DecorationInput): void {
  const { ctx, textDecoration = 'none', lineWidth, lineY, metrics, scaledFontSize, textAlign } = input;
  if (textDecoration === 'none') return;
  const thickness = Math.max(1, 0.07 * scaledFontSize);
  const ascent = metrics.actualBoundingBoxAscent ?? 0.8 * scaledFontSize;
  const descent = metrics.actualBoundingBoxDescent ?? 0.2 * scaledFontSize;
  const y = textDecoration === 'underline' ? lineY + descent + thickness : lineY - (ascent - descent) * 0.35;
  ctx.fillRect(alignedLeft(textAlign, lineWidth), y, lineWidth, thickness);
}

function prepare(ctx: DrawingContext, layout: MeasuredTextLayout, baseline: CanvasTextBaseline): void {
  ctx.font = layout.fontString;
  ctx.textAlign = layout.textAlign;
  ctx.textBaseline = baseline;
  setCanvasLetterSpacing({ ctx, letterSpacingPx: layout.letterSpacing });
}

const lineTop = ({ lineHeightPx, block }: MeasuredTextLayout, index: number) =>
  index * lineHeightPx - block.visualCenterOffset;

export function setStroke(ctx: DrawingContext, color: string, width: number): void {
  ctx.strokeStyle = color;
  ctx.lineWidth = width;
  ctx.lineJoin = 'round';
  ctx.lineCap = 'round';
}

/** Draws a text around the context's origin, from back to front: background, shadow, outline, letters, lines. */
export function drawMeasuredTextLayout(input: {
  ctx: DrawingContext;
  layout: MeasuredTextLayout;
  textColor: string;
  background?: TextBackground;
  backgroundColor?: string;
  textBaseline?: CanvasTextBaseline;
  decor?: Partial<TextDecorPx>;
}): void {
  const { ctx, layout, textColor, background, backgroundColor, textBaseline = 'middle', decor } = input;
  prepare(ctx, layout, textBaseline);
  if (background && backgroundColor && layout.lines.length > 0) {
    drawBackground(ctx, layout, { ...background, color: backgroundColor });
  }
  ctx.fillStyle = textColor;
  layout.lines.forEach((line, index) => {
    const y = lineTop(layout, index);
    if (decor?.shadow || decor?.stroke) {
      ctx.save();
      if (decor.shadow) {
        ctx.shadowColor = decor.shadow.color;
        ctx.shadowOffsetX = decor.shadow.offsetX;
        ctx.shadowOffsetY = decor.shadow.offsetY;
        ctx.shadowBlur = decor.shadow.blurPx;
      }
      if (decor.stroke) {
        // The letters cover its inner half.
        setStroke(ctx, decor.stroke.color, 2 * decor.stroke.widthPx);
        ctx.strokeText(line, 0, y);
      } else {
        ctx.fillText(line, 0, y);
      }
      ctx.restore();
    }
    if (!decor?.shadow || decor.stroke) ctx.fillText(line, 0, y);
    const metrics = layout.lineMetrics[index];
    if (metrics) drawTextDecoration({ ...layout, ctx, lineWidth: metrics.width, lineY: y, metrics });
  });
}

function drawBackground(ctx: DrawingContext, layout: MeasuredTextLayout, background: TextBackground): void {
  const box = getTextBackgroundRect({ ...layout, background });
  if (!box) return;
  const percent = clamp({
    value: background.cornerRadius ?? 0,
    min: CORNER_RADIUS_MIN,
    max: CORNER_RADIUS_MAX,
  });
  // A curve that overshoots can take the padding below 0, and a negative radius would fail the whole frame.
  const radius = Math.max(0, Math.min(box.width, box.height) / 2) * (percent / 100);
  ctx.fillStyle = background.color;
  ctx.beginPath();
  ctx.roundRect(box.left, box.top, box.width, box.height, radius);
  ctx.fill();
}

/** Outlines every line; the stroke is centred on the letters' edges. */
export function strokeMeasuredTextLayout(input: {
  ctx: DrawingContext;
  layout: MeasuredTextLayout;
  strokeColor: string;
  strokeWidth: number;
  textBaseline?: CanvasTextBaseline;
}): void {
  const { ctx, layout, strokeColor, strokeWidth, textBaseline = 'middle' } = input;
  prepare(ctx, layout, textBaseline);
  setStroke(ctx, strokeColor, strokeWidth);
  layout.lines.forEach((line, index) => {
    ctx.strokeText(line, 0, lineTop(layout, index));
  });
}
