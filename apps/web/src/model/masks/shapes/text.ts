/*
 * Uses laid-out text as a mask, with its letters as the visible part. The size isn't stored: it is
 * measured from the text, the clip's height and the scale whenever handles, snapping or drawing
 * need it. Drawing and stroking go through one shared transform, so the outline lies on the
 * letters. Dragging the scale handle changes `scale` alone and leaves the font size as it was set.
 */
import { distanceBetween } from '../../../lib/points.ts';
import { snapScale } from '../../elements/canvas-snapping.ts';
import { DEFAULTS, MAX_FONT_SIZE, MIN_FONT_SIZE } from '../../elements/defaults.ts';
import type { DrawingContext } from '../../graphics/types.ts';
import { drawMeasuredTextLayout, strokeMeasuredTextLayout } from '../../text/draw.ts';
import type { TextLayoutParams } from '../../text/layout.ts';
import { getTextMeasurementContext, type MeasuredTextLayout, measureTextLayout } from '../../text/measure.ts';
import { computeCommonParamUpdate, getDragEnds } from '../drag.ts';
import { getBoxMaskHandlePositions, getBoxMaskOverlays } from '../handles.ts';
import { trimOutline } from '../outline.ts';
import {
  CENTER_PARAMS,
  getCenteredMaskParams,
  MIN_MASK_DIMENSION,
  ROTATION_PARAM,
  SCALE_PARAM,
} from '../params.ts';
import { boundsAtOrigin, getMaskCenter } from '../place.ts';
import { getMaskSnapGeometry, snapMaskPlace, snappedTo } from '../snapping.ts';
import type { MaskBox, MaskDefinition, MaskParams, Size } from '../types.ts';

/**
 * Alignment is left out because getText fixes it to the centre, whatever the other values are.
 */
type TextMaskParams = MaskParams & Required<Omit<TextLayoutParams, 'textAlign'>> & { readonly scale: number };

const DEFAULT_FONT_SIZE = 15;

const getText = (params: TextMaskParams): TextLayoutParams => ({ ...params, textAlign: 'center' });

/** The letters grow with the clip as those of a title do with the canvas. */
const measure = (params: TextMaskParams, { height }: Size) =>
  measureTextLayout({ text: getText(params), canvasHeight: height, ctx: getTextMeasurementContext() });

/**
 * Measured lengths below 1 pixel count as 1, so that text without an extent still has a box to
 * hold and to divide by. A block of 200 by 40 at scale 1.5 gives 300 by 60; passing a scale of 1
 * gives the bare block.
 */
function getTextSize(params: TextMaskParams, box: Size, scale = params.scale): Size {
  const { maxWidth, height } = measure(params, box).block;
  return { width: Math.max(1, maxWidth) * scale, height: Math.max(1, height) * scale };
}

function drawAtText(
  { ctx, ...box }: MaskBox<TextMaskParams> & { ctx: DrawingContext },
  draw: (layout: MeasuredTextLayout) => void,
): void {
  const params = box.resolvedParams;
  const { x, y } = getMaskCenter(params, boundsAtOrigin(box));
  ctx.save();
  // The origin has to move to the mask's middle first, so that scaling and turning happen about
  // it. The layout is measured without the scale, which the context adds; save and restore keep
  // the transform from leaking into later drawing.
  ctx.translate(x, y);
  ctx.scale(params.scale, params.scale);
  ctx.rotate((params.rotation * Math.PI) / 180);
  draw(measure(params, box));
  ctx.restore();
}

const fillLetters = (ctx: DrawingContext, layout: MeasuredTextLayout) =>
  drawMeasuredTextLayout({ ctx, layout, textColor: '#ffffff' });

/** The clip shows through the letters. */
export const textMaskDefinition: MaskDefinition<TextMaskParams> = {
  type: 'text',
  name: 'Text',
  features: { hasPosition: true, hasRotation: true, sizeMode: 'uniform' },
  params: [
    ...CENTER_PARAMS,
    {
      key: 'fontSize',
      label: '크기',
      type: 'number',
      default: DEFAULT_FONT_SIZE,
      min: MIN_FONT_SIZE,
      max: MAX_FONT_SIZE,
      step: 1,
    },
    ROTATION_PARAM,
    SCALE_PARAM,
  ],
  // Text of nothing but spaces has no letters to show the clip through, so it doesn't count as a
  // mask.
  isActive: ({ content }) => content.trim() !== '',
  getText,
  buildDefault: () => ({
    type: 'text',
    params: {
      ...getCenteredMaskParams(),
      content: 'Mask',
      fontSize: DEFAULT_FONT_SIZE,
      fontFamily: 'Arial',
      fontWeight: 'normal',
      fontStyle: 'normal',
      textDecoration: 'none',
      letterSpacing: DEFAULTS.text.letterSpacing,
      lineHeight: DEFAULTS.text.lineHeight,
      scale: 1,
    },
  }),
  computeParamUpdate: (drag) => {
    const { handleId, startParams, bounds } = drag;
    if (handleId.kind !== 'scale') return computeCommonParamUpdate(drag);
    // The scale follows the pointer's distance from the mask's middle: going from 100 to 150
    // pixels away multiplies it by 1.5. A drag that starts exactly on the middle has no ratio and
    // keeps the scale.
    const center = getMaskCenter(startParams, bounds);
    const [from, to] = getDragEnds(drag);
    const before = distanceBetween(from, center);
    const factor = before > 0 ? distanceBetween(to, center) / before : 1;
    return { scale: Math.max(MIN_MASK_DIMENSION, startParams.scale * factor) };
  },
  interaction: {
    getInteraction: ({ params, bounds, displayScale }) => {
      const { width, height } = getTextSize(params, bounds);
      // The measured size already includes the scale; dividing by the bounds gives the fractions
      // that the box helpers share with the other shapes.
      const box = { ...params, width: width / bounds.width, height: height / bounds.height };
      return {
        handles: getBoxMaskHandlePositions({ ...box, sizeMode: 'uniform', bounds, displayScale }),
        overlays: getBoxMaskOverlays({ params: box, bounds }),
      };
    },
    snap: (input) => {
      const { handleId, proposedParams, bounds } = input;
      if (handleId.kind !== 'scale') return snapMaskPlace(input, getTextSize(proposedParams, bounds));
      // Measured at scale 1, so the proposed and the snapped scale are both absolute and the
      // result can be stored directly. With the scaled size as base it would count twice.
      const base = getTextSize(proposedParams, bounds, 1);
      const { snappedScale, activeLines } = snapScale({
        ...getMaskSnapGeometry(input),
        proposedScale: proposedParams.scale,
        baseWidth: base.width,
        baseHeight: base.height,
        preferredEdges: { right: true, bottom: true },
      });
      return snappedTo(input, { scale: snappedScale }, activeLines);
    },
  },
  renderer: {
    body: {
      kind: 'drawOpaque',
      drawOpaque: (surface) => drawAtText(surface, (layout) => fillLetters(surface.ctx, layout)),
    },
    stroke: {
      kind: 'renderStroke',
      renderStroke: (surface) =>
        drawAtText(surface, (layout) => {
          // Stroke and trim share one layout and one transformed context, so the letters filled
          // for trimming fall exactly on those that were stroked.
          const stroke = { ...surface.resolvedParams, ctx: surface.ctx };
          strokeMeasuredTextLayout({ ...stroke, layout });
          trimOutline({ ...stroke, fillShape: (ctx) => fillLetters(ctx, layout) });
        }),
    },
  },
};
