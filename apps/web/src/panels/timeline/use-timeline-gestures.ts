import { type RefObject, useEffect, useState } from 'react';
import { useGestureController, useGestureView } from '../../lib/gesture-controller.ts';
import { BookmarkDragController } from './bookmarks/bookmark-drag-controller.ts';
import { useBoxSelection } from './box-selection.tsx';
import { DragDropController } from './drops/drag-drop-controller.ts';
import { LengthController } from './edit-points/length-controller.ts';
import { ElementInteractionController } from './element-interaction-controller.ts';
import type { TimelineInputs } from './inputs.ts';
import { KeyframeDragController } from './keyframes/keyframe-drag-controller.ts';
import { PlayheadController } from './playhead-controller.ts';
import { ResizeController } from './resize-controller.ts';
import { SeekController } from './seek-controller.ts';
import type { TimelineStage } from './stage.ts';
import type { TimelineContextValue } from './timeline-context.ts';
import { useEdgeAutoScroll } from './use-edge-auto-scroll.ts';
import type { ZoomController } from './zoom-controller.ts';

interface DragAlong {
  readonly subscribe: (listener: () => void) => () => void;
  readonly pointerX: number | null;
  readonly repeatMove: () => void;
}

/** The view scrolls along while something is dragged to its edge, and what is dragged stays under the pointer. */
function useAutoScroll(gesture: DragAlong, stage: TimelineStage): void {
  const isActive = useGestureView(gesture, () => gesture.pointerX !== null);
  useEdgeAutoScroll({ isActive, getPointerX: () => gesture.pointerX, stage });
  useEffect(
    () => (isActive ? stage.changes.subscribe(gesture.repeatMove) : undefined),
    [isActive, stage, gesture],
  );
}

/** Makes the panel's gestures, once. `content` is what a rubber band is drawn in. */
export function useTimelineGestures(
  inputs: TimelineInputs,
  zoom: ZoomController,
  content: RefObject<HTMLElement | null>,
): TimelineContextValue {
  const { stage } = inputs;
  const box = useBoxSelection(inputs, content);
  const seek = useGestureController(SeekController, { ...inputs, shouldIgnoreClick: box.shouldIgnoreClick });
  const scrub = useGestureController(PlayheadController, inputs);
  const move = useGestureController(ElementInteractionController, inputs);
  const trim = useGestureController(ResizeController, inputs);
  const mark = useGestureController(BookmarkDragController, inputs);
  const length = useGestureController(LengthController, inputs);
  const keyDrag = useGestureController(KeyframeDragController, inputs);
  const drop = useGestureController(DragDropController, inputs);
  useAutoScroll(scrub, stage);
  useAutoScroll(move, stage);
  useAutoScroll(mark, stage);
  const [gestures] = useState({ stage, zoom, seek, scrub, box, move, trim, mark, length, keyDrag, drop });
  return gestures;
}
