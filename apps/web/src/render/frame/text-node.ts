import type { DrawingContext } from '../../model/graphics/types.ts';
import { drawMeasuredTextLayout } from '../../model/text/draw.ts';
import type { RenderPlace, RenderScale } from '../render-size.ts';
import type { ResolvedText, TextNode } from '../scene/nodes.ts';

/** A text node as it stands at one time. */
export type TextMoment = Pick<TextNode, 'params' | 'resolved'>;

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
export function canvasToFrame(
  { frame, scale }: RenderPlace,
  { canvasCenter }: TextNode['params'],
): DOMMatrix {
  return new DOMMatrix()
    .translate(frame.width / 2, frame.height / 2)
    .scale(scale.x, scale.y)
    .translate(-canvasCenter.x, -canvasCenter.y);
}

/** Draws a text into a frame of any size. */
export function drawTextInFrame(ctx: DrawingContext, node: TextMoment, place: RenderPlace): void {
  const { a, d, e, f } = canvasToFrame(place, node.params);
  ctx.save();
  ctx.transform(a, 0, 0, d, e, f);
  renderTextToContext({ node, ctx, shadowScale: place.scale });
  ctx.restore();
}

/** Everything that the drawn text depends on; opacity, blending and effects are the compositor's. */
export function describeText(params: TextNode['params'], resolved: ResolvedText): string {
  const { opacity, effectPasses, measuredText, ...look } = resolved;
  const { lineMetrics, ...text } = measuredText;
  return JSON.stringify([params.canvasCenter, look, text]);
}
