import { cn } from '../../../lib/cn.ts';
import { useGestureView } from '../../../lib/gesture-controller.ts';
import type { TrackElement } from '../../../model/elements/types.ts';
import type { TrackType } from '../../../model/project/types.ts';
import { TICKS_PER_SECOND } from '../../../model/time/media-time.ts';
import { getTimelineElementClassName } from '../../../model/timeline/layout.ts';
import { CLIP_INSET_PX, spanStyle } from '../css.ts';
import { useTimeline } from '../timeline-context.ts';
import type { ShownSpan } from '../use-shown-span.ts';

const toSeconds = (time: number) => time / TICKS_PER_SECOND;

interface NarrowClipsProps {
  elements: readonly TrackElement[];
  trackType: TrackType;
  span: ShownSpan;
  selectedElementIds: ReadonlySet<string>;
}

/**
 * Clips too narrow to show anything, as one drawing: seen from afar thousands fit into the view, far too many for a
 * page element each. Its unit is the second, so that a zoom only stretches it.
 */
export function NarrowClips({ elements, trackType, span, selectedElementIds }: NarrowClipsProps) {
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
  const length = span.to - span.from;
  return (
    <svg
      aria-hidden="true"
      viewBox={`0 0 ${toSeconds(length)} 1`}
      preserveAspectRatio="none"
      className="pointer-events-none absolute top-0 h-full"
      style={spanStyle(span.from, length)}
    >
      <path
        className={cn(
          'fill-[var(--clip,color-mix(in_oklab,var(--muted-foreground)_50%,var(--panel)))]',
          getTimelineElementClassName({ type: trackType }),
        )}
        d={draw(elements.filter((element) => !isSelected(element)))}
      />
      <path className="fill-primary" d={draw(elements.filter(isSelected))} />
    </svg>
  );
}
