import { memo } from 'react';
import { cn } from '../../lib/cn.ts';
import { useGestureView } from '../../lib/gesture-controller.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import { getElementEnd } from '../../model/project/tracks.ts';
import type { TimelineTrack } from '../../model/project/types.ts';
import { SELECTED_TRACK_ROW_CLASS, TIMELINE_CONTENT_TOP_PADDING_PX } from '../../model/timeline/layout.ts';
import { TimelineElement } from './clips/timeline-element.tsx';
import { useTimeline } from './timeline-context.ts';
import type { ShownSpan } from './use-shown-span.ts';

interface TimelineTrackRowProps {
  track: TimelineTrack;
  top: number;
  height: number;
  span: ShownSpan;
  selectedElementIds: ReadonlySet<string>;
  dropTargetId: string | null;
}

export const TimelineTrackRow = memo((props: TimelineTrackRowProps) => {
  const { track, top, height, span, selectedElementIds, dropTargetId } = props;
  const { move } = useTimeline();
  const holdsDragged = useGestureView(move, () => move.holdsFrom(track.id));
  const elements: readonly TrackElement[] = track.elements;
  const isShown = (element: TrackElement) =>
    (element.startTime <= span.to && getElementEnd(element) >= span.from) ||
    // A dragged clip stays in the page wherever the view scrolls.
    move.startOf(element.id) !== undefined;
  return (
    <div
      data-track-id={track.id}
      className={cn(
        'absolute inset-x-0',
        elements.some(({ id }) => selectedElementIds.has(id)) && SELECTED_TRACK_ROW_CLASS,
        holdsDragged && 'z-10',
      )}
      style={{ top: top + TIMELINE_CONTENT_TOP_PADDING_PX, height }}
    >
      <button
        type="button"
        tabIndex={-1}
        aria-label={`Select ${track.name} track`}
        className={cn('absolute inset-0', elements.length === 0 && 'rounded-sm border border-dashed')}
      />
      {elements.filter(isShown).map((element) => (
        <TimelineElement
          key={element.id}
          element={element}
          trackId={track.id}
          isSelected={selectedElementIds.has(element.id)}
          isDropTarget={element.id === dropTargetId}
          hasContent={element.duration >= span.shortestWithContent}
        />
      ))}
    </div>
  );
});
