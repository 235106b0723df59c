import { ClipGesture } from '../../../editor/clip-gesture.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import {
  clampLength,
  type EditPoint,
  type EditPointRef,
  isSameEditPoint,
} from '../../../model/timeline/edit-points.ts';
import { timelinePixelsToTicks } from '../../../model/timeline/geometry.ts';
import type { TimelineInputs } from '../inputs.ts';
import { setLength } from './edits.ts';

interface Dragging {
  readonly kind: 'dragging';
  readonly point: EditPoint;
  readonly startX: number;
  /** Null before the first move. */
  readonly length: MediaTime | null;
}

/** How a badge grows with the pointer's way to the right: a transition to both sides, an exit to the left. */
const GROWTH = { cut: 2, head: 1, tail: -1 } as const;

type BadgePress = Pick<PointerEvent, 'clientX' | 'pointerId' | 'preventDefault'> & { currentTarget: Element };

/** Drags a transition or a fade to another length. Only its badge shows it until the release. */
export class LengthController extends ClipGesture<TimelineInputs, Dragging> {
  /** Null for all badges but the dragged one. */
  lengthAt(point: EditPointRef): MediaTime | null {
    return this.state.kind === 'dragging' && isSameEditPoint(this.state.point, point)
      ? this.state.length
      : null;
  }

  press(event: BadgePress, point: EditPoint): void {
    // Without the mouse's own events the row does not take the press for a move.
    event.preventDefault();
    this.cancel();
    this.setState({ kind: 'dragging', point, startX: event.clientX, length: null });
    this.capturePointer(event.currentTarget, event.pointerId);
    this.listen('pointermove', ({ clientX }) => this.#move(clientX));
    this.listen('pointerup', () => this.#release());
    this.listen('pointercancel', () => this.#release());
  }

  #move(clientX: number): void {
    if (this.state.kind === 'idle') return;
    const { point, startX } = this.state;
    // A pen tells of every change of pressure; that must not cut a stored length down to what the clips hold.
    if (clientX === startX && this.state.length === null) return;
    const moved = timelinePixelsToTicks({
      pixels: clientX - startX,
      zoomLevel: this.inputs.current.zoomLevel,
    });
    const length = (point.length ?? 0) + GROWTH[point.kind] * moved;
    this.setState({ ...this.state, length: clampLength({ length, maxLength: point.maxLength }) });
  }

  #release(): void {
    if (this.state.kind === 'idle') return;
    const { point, length } = this.state;
    this.finish();
    if (length !== null && length !== point.length) setLength(this.inputs.current.editor, point, length);
  }
}
