import { memo } from 'react';
import { cn } from '../../lib/cn.ts';
import { useGestureView } from '../../lib/gesture-controller.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import { getElementEnd } from '../../model/project/tracks.ts';
import { SELECTED_TRACK_ROW_CLASS, TIMELINE_CONTENT_TOP_PADDING_PX } from '../../model/timeline/layout.ts';
import type { LaidOutRow } from '../../model/timeline/rows.ts';
import { NarrowClips } from './clips/narrow-clips.tsx';
import { TimelineElement } from './clips/timeline-element.tsx';
import { spanStyle } from './css.ts';
import { useTimeline } from './timeline-context.ts';
import { useTimelineStore } from './timeline-store.ts';
import type { ShownSpan } from './use-shown-span.ts';

/** With more clips than this in view, a row names none and draws its narrow ones all at once. */
const CROWD = 20;
const NARROW_PX = 40;

interface TimelineTrackRowProps extends LaidOutRow {
  span: ShownSpan;
  selectedElementIds: ReadonlySet<string>;
  dropTargetId: string | null;
}

export const TimelineTrackRow = memo((props: TimelineTrackRowProps) => {
  const { track, top, height, span, selectedElementIds, dropTargetId } = props;
  const { move } = useTimeline();
  const expandedElementIds = useTimelineStore((state) => state.expandedElementIds);
  const holdsDragged = useGestureView(move, () => move.holdsFrom(track.id));
  const elements: readonly TrackElement[] = track.elements;

  const isSelected = ({ id }: TrackElement) => selectedElementIds.has(id);
  const isDragged = ({ id }: TrackElement) => move.rowOffsetOf(id) !== undefined;
  const shown = elements.filter(
    (element) => (element.startTime <= span.to && getElementEnd(element) >= span.from) || isDragged(element),
  );
  const isCrowded = shown.length > CROWD;
  const isWhole = (element: TrackElement) =>
    !isCrowded ||
    element.duration >= NARROW_PX * span.pixel ||
    isDragged(element) ||
    (isSelected(element) && selectedElementIds.size < CROWD);
  const narrow = shown.filter((element) => !isWhole(element));
  return (
    <div
      data-track-id={track.id}
      className={cn('absolute inset-x-0', holdsDragged && 'z-10')}
      style={{ top: top + TIMELINE_CONTENT_TOP_PADDING_PX, height }}
    >
      <button
        type="button"
        tabIndex={-1}
        aria-label={`Select ${track.name} track`}
        // As far as the timeline goes: the row itself is only as wide as the stretch that the clips are placed in.
        className={cn(
          'absolute inset-y-0 left-0 w-[10000%]',
          elements.some(isSelected) && SELECTED_TRACK_ROW_CLASS,
        )}
      />
      {elements.length === 0 && (
        <div
          className="pointer-events-none absolute inset-y-0 rounded-sm border border-dashed"
          style={spanStyle(span.from, span.to - span.from)}
        />
      )}
      {narrow.length > 0 && (
        <NarrowClips
          elements={narrow}
          trackType={track.type}
          span={span}
          selectedElementIds={selectedElementIds}
        />
      )}
      {shown.filter(isWhole).map((element) => (
        <TimelineElement
          key={element.id}
          element={element}
          trackId={track.id}
          isSelected={isSelected(element)}
          isDropTarget={element.id === dropTargetId}
          isExpanded={expandedElementIds.has(element.id)}
          isCrowded={isCrowded}
        />
      ))}
    </div>
  );
});
