import type { DrawingContext } from '../model/graphics/types.ts';
import type { CanvasSize } from '../model/project/types.ts';
import { drawMeasuredTextLayout } from '../model/text/draw.ts';
import type { TextNode } from './nodes.ts';
import type { RenderScale } from './render-size.ts';

/** Draws a resolved text where it stands on the canvas; the context counts in canvas pixels. */
export function renderTextToContext(input: {
  node: TextNode;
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

/** Everything that the drawn text depends on; opacity, blending and effects are the compositor's. */
export function describeText({ params, resolved }: TextNode): string {
  if (!resolved) return '';
  const { opacity, effectPasses, measuredText, ...look } = resolved;
  const { lineMetrics, ...text } = measuredText;
  return JSON.stringify([params.canvasCenter, look, text]);
}

/** Lets a context of the frame's size count in canvas pixels; the canvas stands in the frame's middle. */
export function scaleToCanvas(
  ctx: DrawingContext,
  frame: CanvasSize,
  canvasCenter: { readonly x: number; readonly y: number },
  scale: RenderScale,
): void {
  ctx.translate(frame.width / 2 - canvasCenter.x * scale.x, frame.height / 2 - canvasCenter.y * scale.y);
  ctx.scale(scale.x, scale.y);
}
