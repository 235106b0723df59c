import { useGestureController, useGestureView } from '../../lib/gesture-controller.ts';
import { BoxSelectController, type BoxSelectInputs } from './box-select-controller.ts';

/** A rubber band over any surface: `handleMouseDown` goes onto the container, `selectionBox` into `SelectionBox`. */
export function useBoxSelect(inputs: BoxSelectInputs) {
  const controller = useGestureController(BoxSelectController, inputs);
  const bounds = useGestureView(controller, () => controller.bounds);
  return {
    selectionBox: bounds && { bounds },
    handleMouseDown: controller.handleMouseDown,
    isSelecting: bounds !== null,
    shouldIgnoreClick: controller.shouldIgnoreClick,
  };
}
