import type { PointerEvent as ReactPointerEvent } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { GestureController, useGestureController, useGestureView } from '../../../lib/gesture-controller.ts';

export type Pointer = Pick<MouseEvent, 'clientX' | 'clientY'>;

interface Inputs {
  readonly onCommit: () => void;
  readonly onCancel: () => void;
}

/** A drag on a control of the colour panel. Only Escape takes it back: a cancelled pointer keeps what it showed. */
class PointerDrag extends GestureController<Inputs, { kind: 'dragging' }> {
  press({ currentTarget, pointerId }: ReactPointerEvent, follow: (pointer: Pointer) => void): void {
    const release = () => {
      this.inputs.current.onCommit();
      this.finish();
    };
    this.capturePointer(currentTarget, pointerId);
    this.listen('pointermove', follow);
    this.listen('pointerup', release);
    this.listen('pointercancel', release);
    this.setState({ kind: 'dragging' });
  }

  protected override discard(): void {
    this.inputs.current.onCancel();
  }
}

/** `begin` hears the press, and gives what follows the pointer from then on. */
export function usePointerDrag<Area extends Element>(
  begin: (pointer: Pointer, area: Area) => (pointer: Pointer) => void,
  onCommit: () => void,
) {
  const { timeline } = useEditor();
  const drag = useGestureController(PointerDrag, { onCommit, onCancel: () => timeline.discardPreview() });
  return {
    isDragging: useGestureView(drag, () => drag.isActive),
    onPointerDown: (event: ReactPointerEvent<Area>) => {
      if (event.button === 0 && !drag.isActive) drag.press(event, begin(event, event.currentTarget));
    },
  };
}

/** Where the pointer is in the units of a drawing, and how many pixels one of them is. */
export function placeInDrawing({ clientX, clientY }: Pointer, drawing: SVGSVGElement) {
  const matrix = drawing.getScreenCTM() ?? new DOMMatrix();
  const { x, y } = new DOMPoint(clientX, clientY).matrixTransform(matrix.inverse());
  return { x, y, pixelsPerUnit: matrix.a };
}
