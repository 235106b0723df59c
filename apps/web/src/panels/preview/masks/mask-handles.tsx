/*
 * Draws the outlines and handles of the selected clip's mask and passes their pointer events to
 * the controller. The mask's definition describes both in mask space, and they come back to the
 * canvas by two ways: outlines lie in one layer that CSS turns and mirrors, while each handle is
 * converted by itself and keeps its own look. Both views compare their props by value, because
 * these descriptions are built anew at each render. While a path is open, a surface under the
 * handles takes the presses that add points.
 */
import { Feather, RotateCw } from 'lucide-react';
import { memo, type PointerEvent } from 'react';
import { isEqual } from '../../../lib/is-equal.ts';
import type { Point } from '../../../lib/points.ts';
import { maskHandleIdKey } from '../../../model/masks/handles.ts';
import { PEN_CURSOR } from '../../../model/masks/pen.ts';
import type { MaskHandle, MaskHandleId, MaskOverlay } from '../../../model/masks/types.ts';
import {
  BoundingBoxOutline,
  CanvasPathOutline,
  CircleHandle,
  CornerHandle,
  EdgeHandle,
  IconHandle,
  LineOverlay,
  ShapeOutline,
} from '../handles/kit.tsx';
import { useFontArrivals } from '../handles/use-font-arrivals.ts';
import type { PreviewInputs } from '../interaction/inputs.ts';
import type { OverlayPoint } from '../viewport/geometry.ts';
import { usePreviewViewport } from '../viewport/preview-viewport.ts';
import type { MaskHandleController } from './mask-handle-controller.ts';
import { MaskSpace } from './mask-space.ts';
import { findOpenPath } from './mask-target.ts';
import { useMaskHandles } from './use-mask-handles.ts';

interface PartProps {
  readonly controller: MaskHandleController;
  /** Where the canvas's top left corner is. */
  readonly origin: OverlayPoint;
  /**
   * Overlay pixels for one canvas pixel, the same along both axes.
   */
  readonly scale: number;
}

/**
 * With the origin at (50, 20) and a scale of 0.5, the canvas point (200, 100) lands on (150, 70).
 */
const toOverlay = ({ origin, scale }: PartProps, { x, y }: Point): OverlayPoint => ({
  x: origin.x + x * scale,
  y: origin.y + y * scale,
});

/**
 * Only the press has to name its handle; the controller remembers it for the moves and the
 * release.
 */
const dragEvents = ({ controller }: PartProps, handleId: MaskHandleId) => ({
  onPointerDown: (event: PointerEvent) => controller.onPointerDown(event, handleId),
  onPointerMove: controller.onPointerMove,
  onPointerUp: controller.onPointerUp,
});

// A drawn mask has hundreds of handles and outlines, of which a dragged point changes four.

const MaskOverlayView = memo(({ overlay, ...part }: PartProps & { overlay: MaskOverlay }) => {
  const { origin, scale } = part;
  // An outline without a `handleId` gets a cursor but no events, so it starts no drag.
  const events = { cursor: overlay.cursor, ...(overlay.handleId && dragEvents(part, overlay.handleId)) };
  if (overlay.type === 'line') {
    return (
      <LineOverlay {...events} start={toOverlay(part, overlay.start)} end={toOverlay(part, overlay.end)} />
    );
  }
  if (overlay.type === 'canvas-path') {
    // The path stays in canvas pixels and is placed by `translate` and `scale`, so a change of
    // zoom leaves its data as it is.
    const { pathData, strokeWidth, strokeOpacity } = overlay;
    const look = { pathData, strokeWidth, strokeOpacity };
    return <CanvasPathOutline {...events} {...look} translate={origin} scale={{ x: scale, y: scale }} />;
  }
  const { center, width, height, rotation } = overlay;
  // Lengths grow with the scale, the angle does not.
  const box = { center: toOverlay(part, center), width: width * scale, height: height * scale, rotation };
  if (overlay.type === 'shape') return <ShapeOutline {...events} {...box} pathData={overlay.pathData} />;
  return <BoundingBoxOutline {...events} {...box} isDashed={overlay.dashed} />;
}, isEqual);

const ICONS = { rotate: RotateCw, feather: Feather };
const POINT_SIZE = 7;

/**
 * Needs a handle that has already left mask space, unlike the outlines, which the layer around
 * them turns.
 */
const MaskHandleView = memo(({ handle, ...part }: PartProps & { handle: MaskHandle }) => {
  const props = { ...dragEvents(part, handle.id), at: toOverlay(part, handle), cursor: handle.cursor };
  if (handle.kind === 'icon') return <IconHandle {...props} icon={ICONS[handle.icon]} />;
  if (handle.kind === 'point')
    return <CircleHandle {...props} size={POINT_SIZE} isSelected={handle.isSelected} />;
  if (handle.kind === 'corner') return <CornerHandle {...props} />;
  const edge = handle.edgeAxis === 'horizontal' ? 'right' : 'bottom';
  return <EdgeHandle {...props} edge={edge} rotation={handle.rotation} />;
}, isEqual);

/** The outline of the selected clip's mask, and what it is moved, turned, softened and drawn by. */
export function MaskHandles({ onSnapLinesChange }: Pick<PreviewInputs, 'onSnapLinesChange'>) {
  const viewport = usePreviewViewport();
  useFontArrivals();
  const { target, controller } = useMaskHandles({ onSnapLinesChange });
  // Has to stay below the hooks, which must run at every render, with a mask or without.
  if (!target) return null;

  const { definition, params, selectedPointIds } = target;
  // Built anew from the target at each render, so it follows a clip that is turned or mirrored
  // meanwhile.
  const space = new MaskSpace(target);
  const scale = viewport.getDisplayScale().x;
  const part = { controller, scale, origin: viewport.canvasToOverlay({ canvasX: 0, canvasY: 0 }) };
  // Positions count from the canvas's middle, so (0, 0) is that middle on the overlay. The layer
  // must turn and mirror about this point, or the outlines would part from the handles.
  const middle = viewport.positionToOverlay({ positionX: 0, positionY: 0 });
  // `displayScale` tells the mask how large the canvas is shown, while the bounds stay in canvas
  // pixels.
  const { handles, overlays } = definition.interaction.getInteraction({
    params,
    bounds: space.bounds,
    displayScale: scale,
  });
  const show = (handle: MaskHandle) => {
    // Only an anchor can be among the selected points, and the flag is put only on handles drawn
    // as points.
    const isSelected = handle.id.kind === 'anchor' && selectedPointIds.includes(handle.id.pointId);
    // Moves the handle's place, and for an edge its angle, without mirroring the handle itself.
    // Inside the turned layer an icon would be turned and mirrored too.
    return space.leaveHandle(handle.kind === 'point' ? { ...handle, isSelected } : handle);
  };
  return (
    <div
      aria-hidden="true"
      data-mask-handles
      // Else a press with Shift selects text up to the field that was typed in last, and gives it the keys again.
      className="pointer-events-none absolute inset-0 select-none"
    >
      {findOpenPath(target) && (
        <div
          className="pointer-events-auto absolute inset-0 touch-none"
          style={{ cursor: PEN_CURSOR }}
          onPointerDown={controller.onCanvasPointerDown}
          onPointerMove={controller.onPointerMove}
          onPointerUp={controller.onPointerUp}
          onPointerCancel={controller.onPointerUp}
        />
      )}
      <div
        className="absolute inset-0"
        style={{ transform: space.cssTransform, transformOrigin: `${middle.x}px ${middle.y}px` }}
      >
        {overlays.map((overlay) => (
          <MaskOverlayView key={overlay.id} {...part} overlay={overlay} />
        ))}
      </div>
      {handles.map((handle) => (
        <MaskHandleView key={maskHandleIdKey(handle)} {...part} handle={show(handle)} />
      ))}
    </div>
  );
}
