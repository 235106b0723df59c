import { useSyncExternalStore } from 'react';
import { useGestureView } from '../../lib/gesture-controller.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { type DropTarget, getDropLineY } from '../../model/timeline/drop-target.ts';
import { getCenteredLineLeft, timelineTimeToSnappedPixels } from '../../model/timeline/geometry.ts';
import { TIMELINE_CONTENT_TOP_PADDING_PX } from '../../model/timeline/layout.ts';
import type { Rows } from '../../model/timeline/rows.ts';
import type { TimelineSnapPoint } from '../../model/timeline/snapping.ts';
import { useTimeline } from './timeline-context.ts';

interface Gesture {
  readonly subscribe: (listener: () => void) => () => void;
}

interface SnapLineProps {
  time: MediaTime;
  zoomLevel: number;
}

function SnapLine({ time, zoomLevel }: SnapLineProps) {
  const { stage } = useTimeline();
  const scrollLeft = useSyncExternalStore(stage.changes.subscribe, () => stage.scrollLeft);
  const left = getCenteredLineLeft({ centerPixel: timelineTimeToSnappedPixels({ time, zoomLevel }) });
  return (
    <div
      className="pointer-events-none absolute top-0 bottom-2 z-40 w-0.5 bg-primary/30"
      style={{ left: left - scrollLeft }}
    />
  );
}

export interface SnappingGesture extends Gesture {
  readonly snapPoint: TimelineSnapPoint | null;
}

/** A line from top to bottom where a dragged edge has snapped to. */
export function SnapIndicator({ gesture, zoomLevel }: { gesture: SnappingGesture; zoomLevel: number }) {
  const time = useGestureView(gesture, () => gesture.snapPoint?.time);
  return time === undefined ? null : <SnapLine time={time} zoomLevel={zoomLevel} />;
}

/** A line across the rows where a new one will be inserted. */
export function DragLine({
  gesture,
  ...rows
}: Rows & { gesture: Gesture & { readonly dropTarget: DropTarget | null } }) {
  const dropTarget = useGestureView(gesture, () => gesture.dropTarget);
  if (!dropTarget || dropTarget.targetElement) return null;
  const top = TIMELINE_CONTENT_TOP_PADDING_PX + getDropLineY({ dropTarget, ...rows });
  return (
    <div
      className="pointer-events-none absolute inset-x-0 z-20 h-0.5 bg-primary"
      style={{ top }}
      data-testid="drop-line"
    />
  );
}
