import { type MouseEvent, memo } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { useGestureView } from '../../../lib/gesture-controller.ts';
import { formatNumberForDisplay } from '../../../lib/numbers.ts';
import { mediaTimeToSeconds, snapSeekMediaTime } from '../../../model/time/media-time.ts';
import { DEFAULT_TIMELINE_BOOKMARK_COLOR } from '../../../model/timeline/layout.ts';
import type { Bookmark } from '../../../model/timeline/types.ts';
import { Popover, PopoverAnchor } from '../../../ui/popover.tsx';
import { toShare } from '../css.ts';
import type { BookmarkDragController } from './bookmark-drag-controller.ts';
import { BookmarkEditPopover } from './bookmark-edit-popover.tsx';

const HALF_PX = 6;

const FLAG = '[clip-path:polygon(50%_100%,12%_72%,12%_10%,88%_10%,88%_72%)]';

/** One half of the flag: a point joins both, a span has them at its ends. */
const HalfFlag = ({ side, color }: { side: 'left' | 'right'; color: string }) => (
  <span className="absolute top-0 h-3.75 w-1.5 overflow-hidden" style={{ [side]: 0 }}>
    <span
      className={`absolute top-0 h-3.75 w-3 bg-background ${FLAG}`}
      style={{ left: side === 'left' ? 0 : -HALF_PX }}
    >
      <span className={`absolute top-px left-px h-3.25 w-2.5 ${FLAG}`} style={{ background: color }} />
    </span>
  </span>
);

interface MarkerProps {
  id: string;
  bookmark: Bookmark;
  /** Between the halves of its flag. */
  hasBar: boolean;
  drag: BookmarkDragController;
  isEditing: boolean;
  /** Told the marker that is edited now, if any. */
  onEdit: (id: string | null) => void;
}

export const TimelineBookmarkMarker = memo((props: MarkerProps) => {
  const { id, bookmark, hasBar, drag, isEditing, onEdit } = props;
  const { playback, timeline, project } = useEditor();
  const time = useGestureView(drag, () => drag.timeOf(bookmark));
  const { duration = 0, color = DEFAULT_TIMELINE_BOOKMARK_COLOR } = bookmark;
  const length = toShare(Math.max(0, duration));
  const seconds = mediaTimeToSeconds({ time: bookmark.time });

  const onClick = (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
    if (event.detail === 2) {
      onEdit(id);
      return;
    }
    const { fps } = project.getActive().settings;
    const timelineDuration = timeline.getTotalDuration();
    playback.seek({ time: snapSeekMediaTime({ time: bookmark.time, duration: timelineDuration, fps }) });
  };

  return (
    <Popover open={isEditing} onOpenChange={(isOpen) => onEdit(isOpen ? id : null)}>
      <PopoverAnchor asChild>
        <button
          type="button"
          aria-label={`${formatNumberForDisplay({ value: seconds, fractionDigits: 1 })}초 마커`}
          className="pointer-events-auto absolute inset-y-0 cursor-pointer outline-none focus-visible:ring-2 focus-visible:ring-ring"
          style={{
            // On a whole pixel of the device, so that the flag stays sharp.
            left: `calc(round(${toShare(time)}, ${1 / devicePixelRatio}px) - ${HALF_PX}px)`,
            width: `calc(${length} + ${2 * HALF_PX}px)`,
          }}
          onMouseDown={(event) => drag.onBookmarkMouseDown(event, bookmark)}
          onClick={onClick}
        >
          {hasBar && (
            <span
              className="absolute top-[1.5px] h-[12.5px] opacity-30"
              style={{ left: HALF_PX, right: HALF_PX, background: color }}
            />
          )}
          <HalfFlag side="left" color={color} />
          <HalfFlag side="right" color={color} />
        </button>
      </PopoverAnchor>
      <BookmarkEditPopover bookmark={bookmark} onPopoverClose={() => onEdit(null)} />
    </Popover>
  );
});
