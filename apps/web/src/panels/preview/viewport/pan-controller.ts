import type { PointerEvent } from 'react';
import { GestureController } from '../../../lib/gesture-controller.ts';
import type { CanvasPoint, OverlayPoint, ScreenPoint } from './geometry.ts';

interface PanInputs {
  readonly canPan: boolean;
  readonly center: CanvasPoint;
  /** Shows what lies this far, on the screen, from a point of the picture. */
  readonly panFrom: (start: CanvasPoint, distance: OverlayPoint) => void;
}

interface Panning extends ScreenPoint {
  readonly kind: 'panning';
  readonly center: CanvasPoint;
}

const MIDDLE_BUTTON = 1;

/** Moves a picture larger than the viewport with the middle button. Each handler says whether the event was its own. */
export class PanController extends GestureController<PanInputs, Panning> {
  override get isCancellable(): boolean {
    return false;
  }

  readonly onPointerDown = (event: PointerEvent): boolean => {
    const { canPan, center } = this.inputs.current;
    if (event.button !== MIDDLE_BUTTON || !canPan) return false;
    take(event);
    const { clientX, clientY } = event;
    this.setState({ kind: 'panning', center, clientX, clientY });
    this.capturePointer(event.currentTarget, event.pointerId);
    return true;
  };

  readonly onPointerMove = (event: PointerEvent): boolean => {
    if (this.state.kind === 'idle') return false;
    take(event);
    const { center, clientX, clientY } = this.state;
    this.inputs.current.panFrom(center, { x: clientX - event.clientX, y: clientY - event.clientY });
    return true;
  };

  readonly onPointerUp = (_event: PointerEvent): boolean => {
    if (!this.isActive) return false;
    this.finish();
    return true;
  };
}

function take(event: PointerEvent): void {
  event.preventDefault();
  event.stopPropagation();
}
