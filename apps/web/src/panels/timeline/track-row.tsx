import { memo } from 'react';
import { cn } from '../../lib/cn.ts';
import { useGestureView } from '../../lib/gesture-controller.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import { SELECTED_TRACK_ROW_CLASS, TIMELINE_CONTENT_TOP_PADDING_PX } from '../../model/timeline/layout.ts';
import type { LaidOutRow } from '../../model/timeline/rows.ts';
import { NarrowClips } from './clips/narrow-clips.tsx';
import { TimelineElement } from './clips/timeline-element.tsx';
import { spanStyle } from './css.ts';
import { TransitionTrackBadges } from './edit-points/track-marks.tsx';
import { useTimeline } from './timeline-context.ts';
import { useTimelineStore } from './timeline-store.ts';
import { isInSpan, type ShownSpan } from './use-shown-span.ts';

/** Among very many clips, those narrower than this are drawn all at once. */
const NARROW_PX = 56;
/** More selected clips than this are no exception. */
const FEW = 20;

interface TimelineTrackContentProps extends LaidOutRow {
  span: ShownSpan;
  selectedElementIds: ReadonlySet<string>;
  dropTargetId: string | null;
  /** There are so many clips in view that narrow ones can't be read anyway. */
  isCrowded: boolean;
  /** The others keep to what costs little, for as long as they change size. */
  isPlain: boolean;
}

export const TimelineTrackContent = memo((props: TimelineTrackContentProps) => {
  const { track, top, height, span, selectedElementIds, dropTargetId, isCrowded, isPlain } = props;
  const { move } = useTimeline();
  const expandedElementIds = useTimelineStore((state) => state.expandedElementIds);
  const holdsDragged = useGestureView(move, () => move.holdsFrom(track.id));
  const elements: readonly TrackElement[] = track.elements;

  const isSelected = ({ id }: TrackElement) => selectedElementIds.has(id);
  const isDragged = ({ id }: TrackElement) => move.rowOffsetOf(id) !== undefined;
  const shown = elements.filter((element) => isInSpan(element, span) || isDragged(element));
  const isWhole = (element: TrackElement) =>
    !isCrowded ||
    element.duration >= NARROW_PX * span.pixel ||
    isDragged(element) ||
    expandedElementIds.has(element.id) ||
    (isSelected(element) && selectedElementIds.size <= FEW);
  const whole = shown.filter(isWhole);
  const narrow = shown.filter((element) => !isWhole(element));
  return (
    <div
      data-track-id={track.id}
      className={cn('absolute inset-x-0 isolate', holdsDragged && 'z-10')}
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
        <NarrowClips track={track} elements={narrow} span={span} selectedElementIds={selectedElementIds} />
      )}
      {whole.map((element) => (
        <TimelineElement
          key={element.id}
          element={element}
          trackId={track.id}
          isSelected={isSelected(element)}
          isDropTarget={element.id === dropTargetId}
          isExpanded={expandedElementIds.has(element.id)}
          isPlain={isPlain}
        />
      ))}
      {track.type === 'video' && !isPlain && (
        <TransitionTrackBadges track={track} clips={whole.filter((element) => !isDragged(element))} />
      )}
    </div>
  );
});
