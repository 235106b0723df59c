/*
 * Turns a list of anchors into a mask that can be drawn, dragged and stroked. Its state is the
 * path, in local coordinates, and `closed`: an open path shows its anchors and outline, while a
 * closed one also gets a box, snapping and segments that take new anchors. Placing the path with
 * the mask's centre, rotation and scale is left to the freeform-path helpers, which the handles,
 * overlays and renderer all reach through placePath, so that they agree.
 */
import { setStroke } from '../../text/draw.ts';
import { computeCommonParamUpdate, getDragEnds } from '../drag.ts';
import {
  buildFreeformSvgPath,
  freeformCanvasPointToLocal,
  freeformLocalPointToCanvas,
  getFreeformCanvasSegments,
  getFreeformLocalBounds,
  listFreeformHull,
} from '../freeform-path.ts';
import { getBoxMaskHandlePositions } from '../handles.ts';
import { trimOutline } from '../outline.ts';
import { CENTER_PARAMS, getCenteredMaskParams, ROTATION_PARAM, SCALE_PARAM } from '../params.ts';
import { type FreeformMaskParams, PEN_CURSOR, placePath } from '../pen.ts';
import { boundsAtOrigin } from '../place.ts';
import { snapMaskPlace, snappedTo } from '../snapping.ts';
import type { MaskBox, MaskDefinition, MaskHandle, MaskOverlay, MaskView, Size } from '../types.ts';

/** Screen pixels across a segment within which a press meets it. */
const SEGMENT_HIT_WIDTH = 12;

const isActive = ({ closed, path }: FreeformMaskParams) => closed && path.length > 0;

/** In canvas pixels; null while the path is being drawn. */
function getClosedSize({ closed, path, scale }: FreeformMaskParams, bounds: Size): Size | null {
  // The local bounds leave out the mask's scale, so it is multiplied in here. Callers also take
  // null to mean that there is no box to show or to snap.
  const size = closed ? getFreeformLocalBounds({ points: path, bounds }) : null;
  return size && { width: size.width * scale, height: size.height * scale };
}

function listHandles({ params, bounds, displayScale }: MaskView<FreeformMaskParams>): MaskHandle[] {
  const path = placePath(params, bounds);
  const anchors = params.path.map(
    (point): MaskHandle => ({
      ...freeformLocalPointToCanvas(path, point),
      id: { kind: 'anchor', pointId: point.id },
      kind: 'point',
      cursor: params.closed ? 'move' : 'pointer',
    }),
  );
  const size = getClosedSize(params, bounds);
  if (!size) return anchors;
  // The handle helper expects fractions: 50 pixels in bounds 200 wide become 0.25. The scale is
  // already part of the size.
  const box = { ...params, width: size.width / bounds.width, height: size.height / bounds.height };
  return [...getBoxMaskHandlePositions({ ...box, sizeMode: 'none', bounds, displayScale }), ...anchors];
}

function listOverlays({ params, bounds }: MaskView<FreeformMaskParams>): MaskOverlay[] {
  if (params.path.length === 0) return [];
  const path = placePath(params, bounds);
  const segments = getFreeformCanvasSegments(path);
  // Invisible bands along a closed path that make its thin segments easy to hit. Each handle
  // carries the segment's index in path order, counted from 0.
  const bands = (params.closed ? segments : []).map(
    ({ move, curve }, index): MaskOverlay => ({
      id: `segment:${index}`,
      type: 'canvas-path',
      pathData: `${move} ${curve}`,
      handleId: { kind: 'segment', index },
      cursor: PEN_CURSOR,
      strokeOpacity: 0,
      strokeWidth: SEGMENT_HIT_WIDTH,
    }),
  );
  return [{ id: 'path', type: 'canvas-path', pathData: buildFreeformSvgPath(path, segments) }, ...bands];
}

const buildFreeformPath2D = ({ resolvedParams, ...size }: MaskBox<FreeformMaskParams>): Path2D =>
  new Path2D(
    resolvedParams.closed ? buildFreeformSvgPath(placePath(resolvedParams, boundsAtOrigin(size))) : '',
  );

/** Keeps the inside of a path that is drawn point by point; until that is closed the clip stays whole. */
export const freeformMaskDefinition: MaskDefinition<FreeformMaskParams> = {
  type: 'freeform',
  name: 'Pen tool',
  features: { hasPosition: true, hasRotation: true, sizeMode: 'uniform' },
  params: [...CENTER_PARAMS, ROTATION_PARAM, SCALE_PARAM],
  isActive,
  buildDefault: () => ({
    type: 'freeform',
    params: { ...getCenteredMaskParams(), path: [], closed: false, scale: 1 },
  }),
  computeParamUpdate: (drag) => {
    const { handleId, startParams, bounds } = drag;
    if (handleId.kind !== 'anchor') return computeCommonParamUpdate(drag);
    const [, point] = getDragEnds(drag);
    // The pointer is taken back into local coordinates with the values from the start of the drag.
    // Only the anchor's position is replaced; its id and curve handles stay. The centre isn't part
    // of the update, so the other anchors keep their places on the canvas.
    const moved = freeformCanvasPointToLocal({ ...startParams, bounds, point });
    return {
      path: startParams.path.map((one) => (one.id === handleId.pointId ? { ...one, ...moved } : one)),
    };
  },
  interaction: {
    getInteraction: (view) => ({ handles: listHandles(view), overlays: listOverlays(view) }),
    snap: (input) => {
      const size = getClosedSize(input.startParams, input.bounds);
      // An open path has no size yet, so its proposed values pass without snapping.
      return size ? snapMaskPlace(input, size) : snappedTo(input, {});
    },
  },
  renderer: {
    body: {
      kind: 'fillPath',
      buildPath: buildFreeformPath2D,
      listHull: (box) => listFreeformHull(placePath(box.resolvedParams, boundsAtOrigin(box))),
    },
    stroke: {
      kind: 'renderStroke',
      renderStroke: ({ ctx, ...box }) => {
        const { strokeColor, strokeWidth, strokeAlign } = box.resolvedParams;
        // The same path is stroked and then handed to trimOutline as the shape, so the outline is
        // trimmed against exactly what it surrounds.
        const path = buildFreeformPath2D(box);
        setStroke(ctx, strokeColor, strokeWidth);
        ctx.stroke(path);
        trimOutline({ ctx, strokeAlign, fillShape: (shape) => shape.fill(path) });
      },
    },
  },
};
