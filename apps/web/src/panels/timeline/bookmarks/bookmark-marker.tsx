import { type MouseEvent, useState } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { useGestureView } from '../../../lib/gesture-controller.ts';
import { formatNumberForDisplay } from '../../../lib/numbers.ts';
import { mediaTimeToSeconds, snapSeekMediaTime } from '../../../model/time/media-time.ts';
import { timelineTimeToPixels, timelineTimeToSnappedPixels } from '../../../model/timeline/geometry.ts';
import { DEFAULT_TIMELINE_BOOKMARK_COLOR } from '../../../model/timeline/layout.ts';
import type { Bookmark } from '../../../model/timeline/types.ts';
import { Popover, PopoverAnchor } from '../../../ui/popover.tsx';
import type { BookmarkDragController } from './bookmark-drag-controller.ts';
import { BookmarkEditPopover } from './bookmark-edit-popover.tsx';

const HALF_PX = 6;
/** A narrower span shows no bar between its halves. */
const NARROWEST_BAR_PX = 2;

const FLAG = '[clip-path:polygon(50%_100%,12%_72%,12%_10%,88%_10%,88%_72%)]';

/** One half of the flag: a point joins both, a span has them at its ends. */
const HalfFlag = ({ side, left, color }: { side: 'left' | 'right'; left: number; color: string }) => (
  <span className="absolute top-0 h-3.75 w-1.5 overflow-hidden" style={{ left }}>
    <span
      className={`absolute top-0 h-3.75 w-3 bg-background ${FLAG}`}
      style={{ left: side === 'left' ? 0 : -HALF_PX }}
    >
      <span className={`absolute top-px left-px h-3.25 w-2.5 ${FLAG}`} style={{ background: color }} />
    </span>
  </span>
);

interface MarkerProps {
  bookmark: Bookmark;
  zoomLevel: number;
  drag: BookmarkDragController;
}

export function TimelineBookmarkMarker({ bookmark, zoomLevel, drag }: MarkerProps) {
  const { playback, timeline, project } = useEditor();
  const [isEditing, setIsEditing] = useState(false);
  const time = useGestureView(drag, () => drag.timeOf(bookmark));
  const { duration = 0, color = DEFAULT_TIMELINE_BOOKMARK_COLOR } = bookmark;
  const length = timelineTimeToPixels({ time: Math.max(0, duration), zoomLevel });
  const seconds = mediaTimeToSeconds({ time: bookmark.time });

  const onClick = (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
    if (event.detail === 2) {
      setIsEditing(true);
      return;
    }
    const { fps } = project.getActive().settings;
    const timelineDuration = timeline.getTotalDuration();
    playback.seek({ time: snapSeekMediaTime({ time: bookmark.time, duration: timelineDuration, fps }) });
  };

  return (
    <Popover open={isEditing} onOpenChange={setIsEditing}>
      <PopoverAnchor asChild>
        <button
          type="button"
          aria-label={`${formatNumberForDisplay({ value: seconds, fractionDigits: 1 })}초 마커`}
          className="absolute inset-y-0 cursor-pointer outline-none focus-visible:ring-2 focus-visible:ring-ring"
          style={{
            left: timelineTimeToSnappedPixels({ time, zoomLevel }) - HALF_PX,
            width: 2 * HALF_PX + length,
          }}
          onMouseDown={(event) => drag.onBookmarkMouseDown(event, bookmark)}
          onClick={onClick}
        >
          {length > NARROWEST_BAR_PX && (
            <span
              className="absolute top-[1.5px] h-[12.5px] opacity-30"
              style={{ left: HALF_PX, width: length, background: color }}
            />
          )}
          <HalfFlag side="left" left={0} color={color} />
          <HalfFlag side="right" left={HALF_PX + length} color={color} />
        </button>
      </PopoverAnchor>
      <BookmarkEditPopover bookmark={bookmark} onPopoverClose={() => setIsEditing(false)} />
    </Popover>
  );
}
