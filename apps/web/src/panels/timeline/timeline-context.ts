/*
 * Hands the panel's stage and gesture controllers down through React context, so that parts deep
 * inside reach them without props. The panel provides the value and useTimeline reads it.
 */
import { createContext, useContext } from 'react';
import type { BoxSelectController } from '../../ui/selectable/box-select-controller.ts';
import type { BookmarkDragController } from './bookmarks/bookmark-drag-controller.ts';
import type { DragDropController } from './drops/drag-drop-controller.ts';
import type { LengthController } from './edit-points/length-controller.ts';
import type { ElementInteractionController } from './element-interaction-controller.ts';
import type { KeyframeDragController } from './keyframes/keyframe-drag-controller.ts';
import type { PlayheadController } from './playhead-controller.ts';
import type { ResizeController } from './resize-controller.ts';
import type { SeekController } from './seek-controller.ts';
import type { TimelineStage } from './stage.ts';
import type { ZoomController } from './zoom-controller.ts';

/** The panel's gestures, for all that lies inside it. It never changes, so that nothing is drawn anew for it. */
export interface TimelineContextValue {
  /**
   * One instance for all: the header, the ruler and the playhead must read the same scroll
   * position and hear of the same changes.
   */
  readonly stage: TimelineStage;
  readonly zoom: ZoomController;
  readonly seek: SeekController;
  readonly scrub: PlayheadController;
  readonly box: BoxSelectController;
  readonly move: ElementInteractionController;
  /**
   * Like `move` and `mark`, it has a snap point, which feeds a snap indicator and the playhead's
   * border.
   */
  readonly trim: ResizeController;
  readonly mark: BookmarkDragController;
  readonly length: LengthController;
  readonly keyDrag: KeyframeDragController;
  readonly drop: DragDropController;
}

/**
 * Null stands for "no panel above", which useTimeline turns into an error.
 */
export const TimelineContext = createContext<TimelineContextValue | null>(null);

export function useTimeline(): TimelineContextValue {
  const value = useContext(TimelineContext);
  // Failing here spares the callers a null check.
  if (!value) throw new Error('This belongs inside the timeline panel.');
  return value;
}
