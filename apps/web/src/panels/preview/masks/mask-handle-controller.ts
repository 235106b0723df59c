/*
 * Turns presses on a mask's handles and outlines into changes of its params. A press records the
 * mask and its space once, and every later move is reckoned from that record, in mask space, so
 * the clip's turn and mirroring do not matter to the mask's own code. Drags are previewed and
 * committed on release, while pen points and the closing of a path are written at once. Snap lines
 * found in mask space are turned back to the canvas before they are reported.
 */
import type { PointerEvent } from 'react';
import { ClipGesture } from '../../../editor/clip-gesture.ts';
import { distanceBetween, type Point } from '../../../lib/points.ts';
import { SNAP_THRESHOLD_SCREEN_PIXELS } from '../../../model/elements/canvas-snapping.ts';
import { MIN_CLOSED_POINTS } from '../../../model/masks/freeform-path.ts';
import { appendPointToFreeformPathMask } from '../../../model/masks/pen.ts';
import { withMaskParams } from '../../../model/masks/registry.ts';
import type { MaskHandleId, SnappedMask, StoredMaskParams } from '../../../model/masks/types.ts';
import { NO_SNAP_LINES, type PreviewInputs } from '../interaction/inputs.ts';
import { MaskSpace } from './mask-space.ts';
import { findMaskTarget, findOpenPath, type MaskTarget } from './mask-target.ts';

/** Screen pixels after which a press on a segment moves the whole mask. */
const SEGMENT_DRAG_THRESHOLD_PX = 4;

interface Press {
  readonly target: MaskTarget;
  readonly space: MaskSpace;
  /** In the mask's space. */
  readonly start: Point;
  /**
   * In the window's pixels, so that the threshold for a drag feels the same at every zoom.
   */
  readonly onScreen: Point;
}

/**
 * `handleId` is what the gesture now acts on, which for a segment changes once the drag begins.
 */
type MaskGesture = Press & { readonly kind: 'pressed' | 'dragging'; readonly handleId: MaskHandleId };

const screenPointOf = ({ clientX, clientY }: PointerEvent): Point => ({ x: clientX, y: clientY });

/**
 * A change to a clip carries its whole list of masks, here with new params for the one mask.
 */
const masksWith = ({ masks, ref }: MaskTarget, params: StoredMaskParams) => ({
  masks: withMaskParams({ masks, maskId: ref.maskId, params }),
});

/**
 * Drags a mask by its handles and outlines, and draws its path with the pen. Every event is offered to panning first.
 *
 *     idle --press--> pressed --move--> dragging --release--> one step of the history
 *                        '--release on a segment--> a new point
 */
export class MaskHandleController extends ClipGesture<PreviewInputs, MaskGesture> {
  /** While a path is open, each press beside its points adds one. */
  readonly onCanvasPointerDown = (event: PointerEvent): void => {
    const press = this.#readPress(event);
    const params = press && findOpenPath(press.target);
    if (!params) return;
    const { target, space, start } = press;
    // The point is written at the press itself and no gesture begins, so the release has nothing
    // to do.
    this.#write(target, appendPointToFreeformPathMask({ params, canvasPoint: start, bounds: space.bounds }));
  };

  readonly onPointerDown = (event: PointerEvent, handleId: MaskHandleId): void => {
    const press = this.#readPress(event);
    if (!press) return;
    const { target } = press;
    const pointId = handleId.kind === 'anchor' ? handleId.pointId : null;
    const open = findOpenPath(target)?.path;
    // An open path cannot be dragged by its handles. A press on its first point closes it once
    // there are enough points, and any other press on a handle does nothing. A path without points
    // counts as open too, since an empty array is truthy.
    if (open) {
      if (open.length >= MIN_CLOSED_POINTS && pointId === open[0]?.id) this.#write(target, { closed: true });
      return;
    }
    if (pointId !== null) {
      const isToggle = this.inputs.current.isShiftDown.current;
      this.#selectPoint(target, pointId, isToggle);
      // With Shift a press only adds or removes the point and starts no drag.
      if (isToggle) return;
    } else if (handleId.kind !== 'segment') {
      this.inputs.current.editor.selection.clearMaskPointSelection();
    }
    this.capturePointer(event.currentTarget, event.pointerId);
    this.whileActive(() => this.inputs.current.onSnapLinesChange(NO_SNAP_LINES));
    this.setState({ ...press, kind: 'pressed', handleId });
  };

  readonly onPointerMove = (event: PointerEvent): void => {
    const { editor, viewport, onSnapLinesChange } = this.inputs.current;
    if (viewport.handlePanPointerMove(event)) return;
    if (this.state.kind === 'pressed') this.#beginDrag(this.state, screenPointOf(event));
    // Read after `#beginDrag`, so that the event that starts the drag also moves the mask.
    const { state } = this;
    const pointer = state.kind === 'dragging' && viewport.screenToCanvas(event);
    if (!pointer) return;
    const { target, space } = state;
    const { params, activeLines } = this.#propose(state, space.enter(pointer));
    onSnapLinesChange(activeLines.map((line) => space.leaveLine(line)));
    const updates = masksWith(target, params);
    editor.timeline.previewElements({ updates: [{ elementId: target.ref.elementId, updates }] });
  };

  readonly onPointerUp = (event: PointerEvent): void => {
    const { editor, viewport } = this.inputs.current;
    // Kept before `finish()`, because the release is still judged by it below.
    const { state } = this;
    if (viewport.handlePanPointerUp(event) || state.kind === 'idle') return;
    if (event.type === 'pointercancel') {
      this.cancel();
      return;
    }
    this.finish();
    const { kind, handleId, target, space, start } = state;
    if (kind === 'dragging') editor.timeline.commitPreview();
    // A segment that was dragged has become a 'position' handle by now, so only one that was
    // merely pressed goes on to get a new point.
    if (handleId.kind !== 'segment') return;
    // The point goes where the press began, not where the pointer was let go a few pixels away.
    const press = { segmentIndex: handleId.index, canvasPoint: start, bounds: space.bounds };
    editor.timeline.insertFreeformPathMaskPoint({ ...target.ref, ...press });
  };

  #readPress(event: PointerEvent): Press | null {
    const { editor, viewport } = this.inputs.current;
    // Panning is asked before the button is checked, so it can take presses of other buttons as
    // well.
    if (viewport.handlePanPointerDown(event) || event.button !== 0 || this.isActive) return null;
    const target = findMaskTarget(editor);
    const point = viewport.screenToCanvas(event);
    if (!target || !point) return null;
    // Reached only by a press on a mask that is there; one turned down above goes on to the
    // elements around.
    event.stopPropagation();
    const space = new MaskSpace(target);
    return { target, space, start: space.enter(point), onScreen: screenPointOf(event) };
  }

  #beginDrag(pressed: MaskGesture, pointer: Point): void {
    const isSegment = pressed.handleId.kind === 'segment';
    const way = distanceBetween(pressed.onScreen, pointer);
    // A segment needs a clear move: 3 pixels still add a point on release, 4 move the mask. Other
    // handles follow from the first pixel.
    if (isSegment ? way < SEGMENT_DRAG_THRESHOLD_PX : way === 0) return;
    this.setState({
      ...pressed,
      kind: 'dragging',
      handleId: isSegment ? { kind: 'position' } : pressed.handleId,
    });
  }

  /**
   * Works from the params at the press and the whole distance since, never from the last preview,
   * so a snap in one move does not shift the next.
   */
  #propose({ target, space, start, handleId }: MaskGesture, pointer: Point): SnappedMask {
    const { viewport, isShiftDown } = this.inputs.current;
    const { definition, params: startParams, canvasSize } = target;
    const { bounds, canvasRotation } = space;
    const grabbed = { handleId, startParams, bounds, canvasSize, canvasRotation };
    const update = definition.computeParamUpdate({
      ...grabbed,
      startCanvasX: start.x,
      startCanvasY: start.y,
      deltaX: pointer.x - start.x,
      deltaY: pointer.y - start.y,
    });
    // The update names only the params that the handle changes; the others stay as at the press.
    const proposedParams = { ...startParams, ...update };
    if (isShiftDown.current) return { params: proposedParams, activeLines: NO_SNAP_LINES };
    const snapThreshold = viewport.screenPixelsToLogicalThreshold({
      screenPixels: SNAP_THRESHOLD_SCREEN_PIXELS,
    });
    return definition.interaction.snap({ ...grabbed, proposedParams, snapThreshold });
  }

  #selectPoint({ ref, selectedPointIds }: MaskTarget, pointId: string, isToggle: boolean): void {
    const others = isToggle ? selectedPointIds.filter((id) => id !== pointId) : [];
    // With a and b selected, Shift on b leaves a, and Shift on c gives a, b and c. Without Shift,
    // a press on b leaves b alone.
    const pointIds = isToggle && selectedPointIds.includes(pointId) ? others : [...others, pointId];
    this.inputs.current.editor.selection.setSelectedMaskPoints({ selection: { ...ref, pointIds } });
  }

  /**
   * Goes straight to `updateElements`, so no `commitPreview` has to follow.
   */
  #write(target: MaskTarget, params: StoredMaskParams): void {
    const { trackId, elementId } = target.ref;
    const patch = masksWith(target, params);
    this.inputs.current.editor.timeline.updateElements({ updates: [{ trackId, elementId, patch }] });
  }
}
