import type { Box } from '../core/index.ts';
import type { DrawingContext } from '../model/graphics/types.ts';
import type { CanvasSize } from '../model/project/types.ts';
import { drawMeasuredTextLayout } from '../model/text/draw.ts';
import { alignedLeft } from '../model/text/layout.ts';
import type { MeasuredTextElement } from '../model/text/measure.ts';
import type { ResolvedText, TextNode } from './nodes.ts';
import type { RenderScale } from './render-size.ts';

/** A text node as it stands at one time. */
type TextMoment = Pick<TextNode, 'params' | 'resolved'>;

interface TextPlace {
  readonly frame: CanvasSize;
  readonly scale: RenderScale;
}

/** Draws a resolved text where it stands on the canvas; the context counts in canvas pixels. */
export function renderTextToContext(input: {
  node: TextMoment;
  ctx: DrawingContext;
  /** Shadows ignore a context's scale, so they are told. */
  shadowScale?: RenderScale;
}): void {
  const { node, ctx, shadowScale: scale = { x: 1, y: 1 } } = input;
  if (!node.resolved) return;
  const { canvasCenter, textBaseline } = node.params;
  const { transform, measuredText, textColor, backgroundColor } = node.resolved;
  const { stroke, shadow } = measuredText.resolvedDecor;
  ctx.save();
  ctx.translate(canvasCenter.x + transform.position.x, canvasCenter.y + transform.position.y);
  ctx.scale(transform.scaleX, transform.scaleY);
  ctx.rotate((transform.rotate * Math.PI) / 180);
  drawMeasuredTextLayout({
    ctx,
    layout: measuredText,
    textColor,
    background: measuredText.resolvedBackground,
    backgroundColor,
    textBaseline,
    decor: {
      stroke,
      shadow: shadow && {
        ...shadow,
        offsetX: shadow.offsetX * scale.x,
        offsetY: shadow.offsetY * scale.y,
        blurPx: shadow.blurPx * Math.min(scale.x, scale.y),
      },
    },
  });
  ctx.restore();
}

/** Where a canvas point lies in the frame; the canvas stands in its middle. */
function canvasToFrame({ frame, scale }: TextPlace, { canvasCenter }: TextNode['params']): DOMMatrix {
  return new DOMMatrix()
    .translate(frame.width / 2, frame.height / 2)
    .scale(scale.x, scale.y)
    .translate(-canvasCenter.x, -canvasCenter.y);
}

/** Draws a text into a frame of any size. */
export function drawTextInFrame(ctx: DrawingContext, node: TextMoment, place: TextPlace): void {
  const { a, d, e, f } = canvasToFrame(place, node.params);
  ctx.save();
  ctx.transform(a, 0, 0, d, e, f);
  renderTextToContext({ node, ctx, shadowScale: place.scale });
  ctx.restore();
}

interface Edges {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

function surround(boxes: readonly Edges[]): Edges {
  return {
    left: Math.min(...boxes.map(({ left }) => left)),
    top: Math.min(...boxes.map(({ top }) => top)),
    right: Math.max(...boxes.map(({ right }) => right)),
    bottom: Math.max(...boxes.map(({ bottom }) => bottom)),
  };
}

/** What a text paints around its anchor: letters can reach beyond their line. */
function inkEdges(text: MeasuredTextElement): Edges {
  const {
    visualRect: box,
    lineMetrics,
    lineHeightPx,
    block,
    scaledFontSize,
    textAlign,
    resolvedDecor,
  } = text;
  const lines = lineMetrics.map((metrics, index): Edges => {
    const left = alignedLeft(textAlign, metrics.width);
    const y = index * lineHeightPx - block.visualCenterOffset;
    return {
      left: left - metrics.actualBoundingBoxLeft,
      top: y - metrics.actualBoundingBoxAscent,
      right: left + Math.max(metrics.width, metrics.actualBoundingBoxRight),
      // An underline lies below the letters.
      bottom: y + metrics.actualBoundingBoxDescent + Math.max(2, 0.14 * scaledFontSize),
    };
  });
  const ink = surround([
    { left: box.left, top: box.top, right: box.left + box.width, bottom: box.top + box.height },
    ...lines,
  ]);
  const outline = resolvedDecor.stroke?.widthPx ?? 0;
  return {
    left: ink.left - outline,
    top: ink.top - outline,
    right: ink.right + outline,
    bottom: ink.bottom + outline,
  };
}

/** The whole pixels of the frame that a text can touch; null when it lies outside. */
export function findTextBox({ params, resolved }: TextMoment, place: TextPlace): Box | null {
  if (!resolved) return null;
  const { frame, scale } = place;
  const { transform, measuredText } = resolved;
  const toFrame = canvasToFrame(place, params)
    .translate(params.canvasCenter.x + transform.position.x, params.canvasCenter.y + transform.position.y)
    .scale(transform.scaleX, transform.scaleY)
    .rotate(transform.rotate);
  const ink = inkEdges(measuredText);
  const corners = [ink.left, ink.right].flatMap((x) =>
    [ink.top, ink.bottom].map((y) => {
      const corner = toFrame.transformPoint({ x, y });
      return { left: corner.x, top: corner.y, right: corner.x, bottom: corner.y };
    }),
  );
  const letters = surround(corners);
  const { shadow } = measuredText.resolvedDecor;
  const [x, y] = shadow ? [shadow.offsetX * scale.x, shadow.offsetY * scale.y] : [0, 0];
  const spread = shadow ? shadow.blurPx * Math.max(scale.x, scale.y) * 1.5 : 0;
  const { left, top, right, bottom } = surround([
    letters,
    {
      left: letters.left + x - spread,
      top: letters.top + y - spread,
      right: letters.right + x + spread,
      bottom: letters.bottom + y + spread,
    },
  ]);
  // Two pixels more for smoothed edges.
  const box = {
    x: Math.max(0, Math.floor(left) - 2),
    y: Math.max(0, Math.floor(top) - 2),
  };
  const width = Math.min(frame.width, Math.ceil(right) + 2) - box.x;
  const height = Math.min(frame.height, Math.ceil(bottom) + 2) - box.y;
  return width > 0 && height > 0 ? { ...box, width, height } : null;
}

/** Everything that the drawn text depends on; opacity, blending and effects are the compositor's. */
export function describeText(params: TextNode['params'], resolved: ResolvedText): string {
  const { opacity, effectPasses, measuredText, ...look } = resolved;
  const { lineMetrics, ...text } = measuredText;
  return JSON.stringify([params.canvasCenter, look, text]);
}
