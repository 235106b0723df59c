import { cn } from '../../../lib/cn.ts';
import { useGestureView } from '../../../lib/gesture-controller.ts';
import { canElementBeHidden } from '../../../model/elements/kinds.ts';
import type { TrackElement } from '../../../model/elements/types.ts';
import type { TimelineTrack } from '../../../model/project/types.ts';
import { TICKS_PER_SECOND } from '../../../model/time/media-time.ts';
import { listEditPoints, SHARE_BEFORE } from '../../../model/timeline/edit-points.ts';
import { getTimelineElementClassName, TIMELINE_TRACK_HEIGHTS_PX } from '../../../model/timeline/layout.ts';
import { CLIP_INSET_PX, spanStyle } from '../css.ts';
import { useTimeline } from '../timeline-context.ts';
import type { ShownSpan } from '../use-shown-span.ts';

const toSeconds = (time: number) => time / TICKS_PER_SECOND;

interface NarrowClipsProps {
  track: TimelineTrack;
  elements: readonly TrackElement[];
  span: ShownSpan;
  selectedElementIds: ReadonlySet<string>;
}

/**
 * Clips too narrow to show anything, as one drawing: seen from afar thousands fit into the view, far too many for a
 * page element each. Its unit is the second, so that a zoom only stretches it.
 */
export function NarrowClips({ track, elements, span, selectedElementIds }: NarrowClipsProps) {
  const { move } = useTimeline();
  // Pushed aside by a drag, they are drawn where they would land.
  useGestureView(move, () =>
    elements.some(({ id }) => move.startOf(id) !== undefined) ? move.pointerX : null,
  );
  const draw = (drawn: readonly TrackElement[]) =>
    drawn
      .map(({ id, startTime, duration }) => {
        // From very far away the gaps would swallow the clips.
        const inset = Math.min(span.pixel * CLIP_INSET_PX, duration * 0.15);
        const start = (move.startOf(id) ?? startTime) + inset - span.from;
        return `M${toSeconds(start)} 0h${toSeconds(duration - 2 * inset)}v1H${toSeconds(start)}z`;
      })
      .join('');
  const isSelected = ({ id }: TrackElement) => selectedElementIds.has(id);
  const isHidden = (element: TrackElement) => canElementBeHidden(element) && element.hidden;
  const others = elements.filter((element) => !isSelected(element));
  const narrow = new Set(elements.map(({ id }) => id));
  const transitions = listEditPoints(track).map(({ elementId, kind, time, length }) => {
    if (length === null || !narrow.has(elementId)) return '';
    const start = time - SHARE_BEFORE[kind] * length - span.from;
    return `M${toSeconds(start)} .35h${toSeconds(length)}v.3H${toSeconds(start)}z`;
  });
  const length = span.to - span.from;
  return (
    <svg
      aria-hidden="true"
      viewBox={`0 0 ${toSeconds(length)} 1`}
      preserveAspectRatio="none"
      className="pointer-events-none absolute top-0"
      style={{ ...spanStyle(span.from, length), height: TIMELINE_TRACK_HEIGHTS_PX[track.type] }}
    >
      <g
        className={cn(
          'fill-[var(--clip,color-mix(in_oklab,var(--muted-foreground)_50%,var(--panel)))]',
          getTimelineElementClassName({ type: track.type }),
        )}
      >
        <path d={draw(others.filter((element) => !isHidden(element)))} />
        <path className="opacity-50" d={draw(others.filter(isHidden))} />
      </g>
      <path className="fill-primary" d={draw(elements.filter(isSelected))} />
      <path
        className="fill-primary/85 stroke-white [vector-effect:non-scaling-stroke]"
        d={transitions.join('')}
      />
    </svg>
  );
}
