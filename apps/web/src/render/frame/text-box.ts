import type { Box } from '../../core/index.ts';
import { alignedLeft, getTextVisualRect } from '../../model/text/layout.ts';
import type { RenderPlace } from '../render-size.ts';
import type { ResolvedText } from '../scene/nodes.ts';
import { canvasToFrame, type TextMoment } from './text-node.ts';

/** Pixels that a smoothed edge may take beyond the measured one. */
const SMOOTH_EDGE = 2;
/** A shadow's blur fades out at three deviations, and a deviation is half the blur. */
const SHADOW_REACH = 1.5;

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
function inkEdges({ measuredText, backgroundColor }: ResolvedText): Edges {
  const { lineMetrics, lineHeightPx, block, scaledFontSize, textAlign, resolvedDecor } = measuredText;
  const background = { ...measuredText.resolvedBackground, color: backgroundColor };
  const box = getTextVisualRect({ ...measuredText, background });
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
export function findTextBox({ params, resolved }: TextMoment, place: RenderPlace): Box | null {
  if (!resolved) return null;
  const { frame, scale } = place;
  const { transform, measuredText } = resolved;
  const toFrame = canvasToFrame(place, params)
    .translate(params.canvasCenter.x + transform.position.x, params.canvasCenter.y + transform.position.y)
    .scale(transform.scaleX, transform.scaleY)
    .rotate(transform.rotate);
  const ink = inkEdges(resolved);
  const corners = [ink.left, ink.right].flatMap((x) =>
    [ink.top, ink.bottom].map((y) => {
      const corner = toFrame.transformPoint({ x, y });
      return { left: corner.x, top: corner.y, right: corner.x, bottom: corner.y };
    }),
  );
  const letters = surround(corners);
  const { shadow } = measuredText.resolvedDecor;
  const cast = { x: (shadow?.offsetX ?? 0) * scale.x, y: (shadow?.offsetY ?? 0) * scale.y };
  const spread = (shadow?.blurPx ?? 0) * Math.max(scale.x, scale.y) * SHADOW_REACH;
  const { left, top, right, bottom } = surround([
    letters,
    {
      left: letters.left + cast.x - spread,
      top: letters.top + cast.y - spread,
      right: letters.right + cast.x + spread,
      bottom: letters.bottom + cast.y + spread,
    },
  ]);
  const x = Math.max(0, Math.floor(left) - SMOOTH_EDGE);
  const y = Math.max(0, Math.floor(top) - SMOOTH_EDGE);
  const width = Math.min(frame.width, Math.ceil(right) + SMOOTH_EDGE) - x;
  const height = Math.min(frame.height, Math.ceil(bottom) + SMOOTH_EDGE) - y;
  return width > 0 && height > 0 ? { x, y, width, height } : null;
}
