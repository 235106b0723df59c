import type { PointerEvent } from 'react';
import { ClipGesture } from '../../../editor/clip-gesture.ts';
import { angleOf, turn } from '../../../lib/points.ts';
import {
  SNAP_THRESHOLD_SCREEN_PIXELS,
  type SnapLine,
  snapRotation,
  snapScale,
  snapScaleAxes,
} from '../../../model/elements/canvas-snapping.ts';
import type { ElementUpdates } from '../../../model/elements/types.ts';
import { getShownTime, NO_SNAP_LINES, type PreviewInputs } from '../interaction/inputs.ts';
import type { PositionPoint } from '../viewport/geometry.ts';
import {
  changePlacement,
  getBoxCenter,
  holdScale,
  type Placement,
  readPlacement,
  SCALE_PATHS,
} from './placement.ts';
import { findSelectedVisual } from './selected-visual.ts';

export type Edge = 'right' | 'left' | 'bottom';

interface Grabbed {
  readonly placement: Placement;
  /** The middle of the clip's box, which stays where it is. */
  readonly center: PositionPoint;
}

type Gesture =
  | { readonly kind: 'corner-scale' }
  | { readonly kind: 'edge-scale'; readonly edge: Edge }
  | { readonly kind: 'rotation'; readonly startAngle: number };

/** What a move of the pointer makes of the clip. */
interface Proposal {
  readonly updates: ElementUpdates;
  readonly activeLines: readonly SnapLine[];
}

/** Scales and turns the selected clip about its middle. */
export class TransformHandleController extends ClipGesture<PreviewInputs, Grabbed & Gesture> {
  readonly onCornerPointerDown = (event: PointerEvent): void =>
    this.#grab(event, () => ({ kind: 'corner-scale' }));

  readonly onEdgePointerDown = (event: PointerEvent, edge: Edge): void =>
    this.#grab(event, () => ({ kind: 'edge-scale', edge }));

  readonly onRotationPointerDown = (event: PointerEvent): void =>
    this.#grab(event, (reach) => ({ kind: 'rotation', startAngle: angleOf(reach) }));

  readonly onPointerMove = (event: PointerEvent): void => {
    const { state } = this;
    const reach = state.kind !== 'idle' && this.#reachOf(event, state.center);
    if (!reach) return;
    const { editor, onSnapLinesChange } = this.inputs.current;
    const { updates, activeLines } = this.#propose(state, reach);
    onSnapLinesChange(activeLines);
    editor.timeline.previewElements({ updates: [{ elementId: state.placement.element.id, updates }] });
  };

  readonly onPointerUp = (event: Pick<PointerEvent, 'type'>): void => {
    if (!this.isActive) return;
    if (event.type === 'pointercancel') {
      this.cancel();
      return;
    }
    this.finish();
    this.inputs.current.editor.timeline.commitPreview();
  };

  #grab(event: PointerEvent, begin: (reach: PositionPoint) => Gesture): void {
    const { editor } = this.inputs.current;
    const selected = findSelectedVisual(editor);
    event.stopPropagation();
    if (!selected || this.isActive || event.button !== 0) return;
    const placement = readPlacement({
      element: selected.element,
      canvasSize: editor.project.getActive().settings.canvasSize,
      mediaAssets: editor.media.getAssets(),
      currentTime: getShownTime(editor),
    });
    const center = getBoxCenter(placement);
    const reach = this.#reachOf(event, center);
    if (!reach) return;
    this.capturePointer(event.currentTarget, event.pointerId);
    this.whileActive(() => this.inputs.current.onSnapLinesChange(NO_SNAP_LINES));
    this.setState({ placement, center, ...begin(reach) });
  }

  /** From the middle of the clip to the pointer, in canvas pixels. */
  #reachOf(event: PointerEvent, center: PositionPoint): PositionPoint | null {
    const { editor, viewport } = this.inputs.current;
    const { width, height } = editor.project.getActive().settings.canvasSize;
    const point = viewport.screenToCanvas(event);
    return point && { x: point.x - width / 2 - center.x, y: point.y - height / 2 - center.y };
  }

  #propose(grabbed: Grabbed & Gesture, reach: PositionPoint): Proposal {
    if (grabbed.kind === 'corner-scale') return this.#scaleByCorner(grabbed, reach);
    if (grabbed.kind === 'edge-scale') return this.#scaleByEdge(grabbed, grabbed.edge, reach);
    return this.#turn(grabbed.placement, angleOf(reach) - grabbed.startAngle);
  }

  #scaleByCorner({ placement, center }: Grabbed, reach: PositionPoint): Proposal {
    const { scaleX, scaleY, rotate } = placement.transform;
    const baseWidth = placement.size.width * scaleX;
    const baseHeight = placement.size.height * scaleY;
    const proposedScale = (Math.hypot(reach.x, reach.y) || 1) / (Math.hypot(baseWidth, baseHeight) / 2 || 1);
    const { snappedScale, activeLines } = this.#isSnapping
      ? snapScale({ ...this.#snapInput(center, rotate), proposedScale, baseWidth, baseHeight })
      : { snappedScale: proposedScale, activeLines: NO_SNAP_LINES };
    const scales = { scaleX: holdScale(scaleX * snappedScale), scaleY: holdScale(scaleY * snappedScale) };
    return { updates: changePlacement(placement, scales, SCALE_PATHS), activeLines };
  }

  #scaleByEdge({ placement, center }: Grabbed, edge: Edge, reach: PositionPoint): Proposal {
    const { transform, size } = placement;
    const { x, y } = turn(reach.x, reach.y, -transform.rotate);
    const axis = edge === 'bottom' ? 'y' : 'x';
    const scaled = edge === 'bottom' ? 'scaleY' : 'scaleX';
    const half = (edge === 'bottom' ? size.height : size.width) / 2;
    const distance = edge === 'bottom' ? y : edge === 'right' ? x : -x;
    const proposed = { ...transform, [scaled]: holdScale(half > 0 ? distance / half : transform[scaled]) };
    const { snappedScale, activeLines } = this.#isSnapping
      ? snapScaleAxes({
          ...this.#snapInput(center, transform.rotate),
          proposedScaleX: proposed.scaleX,
          proposedScaleY: proposed.scaleY,
          baseWidth: size.width,
          baseHeight: size.height,
          preferredEdges: { [edge]: true },
        })[axis]
      : { snappedScale: proposed[scaled], activeLines: NO_SNAP_LINES };
    const change = { [scaled]: snappedScale };
    return { updates: changePlacement(placement, change, [`transform.${scaled}`]), activeLines };
  }

  #turn(placement: Placement, turned: number): Proposal {
    // The angle jumps by a full turn at the left of the middle.
    const delta = turned > 180 ? turned - 360 : turned < -180 ? turned + 360 : turned;
    const proposedRotation = placement.transform.rotate + delta;
    const rotate = this.#isSnapping ? snapRotation({ proposedRotation }).snappedRotation : proposedRotation;
    return { updates: changePlacement(placement, { rotate }), activeLines: NO_SNAP_LINES };
  }

  get #isSnapping(): boolean {
    return !this.inputs.current.isShiftDown.current;
  }

  #snapInput(position: PositionPoint, rotation: number) {
    const { editor, viewport } = this.inputs.current;
    return {
      position,
      rotation,
      canvasSize: editor.project.getActive().settings.canvasSize,
      snapThreshold: viewport.screenPixelsToLogicalThreshold({ screenPixels: SNAP_THRESHOLD_SCREEN_PIXELS }),
    };
  }
}
