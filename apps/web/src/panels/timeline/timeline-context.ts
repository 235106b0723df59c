import { createContext, useContext } from 'react';
import type { ElementInteractionController } from './element-interaction-controller.ts';
import type { ResizeController } from './resize-controller.ts';
import type { TimelineStage } from './stage.ts';
import type { ZoomController } from './zoom-controller.ts';

/** The panel's gestures, for the clips inside it. It never changes, so that no clip is drawn anew for it. */
export interface TimelineContextValue {
  readonly stage: TimelineStage;
  readonly zoom: ZoomController;
  readonly move: ElementInteractionController;
  readonly trim: ResizeController;
}

export const TimelineContext = createContext<TimelineContextValue | null>(null);

export function useTimeline(): TimelineContextValue {
  const value = useContext(TimelineContext);
  if (!value) throw new Error('A clip is drawn outside the timeline panel.');
  return value;
}
