import { type MouseEventHandler, memo, useState, type WheelEventHandler } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { useGestureView } from '../../../lib/gesture-controller.ts';
import { groupBy } from '../../../lib/group-by.ts';
import { TIMELINE_BOOKMARK_ROW_HEIGHT_PX } from '../../../model/timeline/layout.ts';
import type { Bookmark } from '../../../model/timeline/types.ts';
import { stretchStyle } from '../css.ts';
import type { TimelineStage } from '../stage.ts';
import { type ShownSpan, useShownSpan } from '../use-shown-span.ts';
import type { BookmarkDragController } from './bookmark-drag-controller.ts';
import { TimelineBookmarkMarker } from './bookmark-marker.tsx';

interface BookmarksRowProps {
  stage: TimelineStage;
  zoomLevel: number;
  drag: BookmarkDragController;
  onMouseDown: MouseEventHandler;
  onClick: MouseEventHandler;
  onWheel: WheelEventHandler;
}

/** The scene's markers under the ruler; between them the row is a part of the ruler. */
export function TimelineBookmarksRow({ stage, zoomLevel, drag, ...handlers }: BookmarksRowProps) {
  const span = useShownSpan(stage, zoomLevel);
  return (
    <div className="relative overflow-hidden" style={{ height: TIMELINE_BOOKMARK_ROW_HEIGHT_PX }}>
      <button
        type="button"
        tabIndex={-1}
        aria-label="Timeline ruler"
        className="absolute inset-0 cursor-default"
        {...handlers}
      />
      <div className="pointer-events-none absolute inset-y-0" style={stretchStyle(zoomLevel)}>
        <Markers span={span} drag={drag} />
      </div>
    </div>
  );
}

/** Among more than so many in view, one is drawn for all plain ones that can't be told apart anyway. */
const MANY = 200;
const CLOSEST_PX = 3;

/** A narrower span shows no bar between the halves of its flag. */
const NARROWEST_BAR_PX = 2;

const isPlain = ({ note, color, duration }: Bookmark) => !note && !color && !duration;

/** Those in sight. An hour of beats has thousands. */
const Markers = memo(({ span, drag }: { span: ShownSpan; drag: BookmarkDragController }) => {
  const bookmarks = useEditor(({ scenes }) => scenes.getActiveSceneOrNull()?.bookmarks) ?? [];
  const [edited, setEdited] = useState<string | null>(null);
  const draggedTime = useGestureView(drag, () => drag.draggedTime);
  const isInView = ({ time, duration = 0 }: Bookmark) => time <= span.to && time + duration >= span.from;
  const isCrowded = bookmarks.filter(isInView).length > MANY;
  // Halved and doubled as the zoom changes, so that mostly the same markers are drawn.
  const distance = 2 ** Math.ceil(Math.log2(CLOSEST_PX * span.pixel));
  const taken = new Set<number>();
  const isInSight = (bookmark: Bookmark) => {
    if (!isInView(bookmark)) return false;
    const place = Math.floor(bookmark.time / distance);
    const isHidden = isCrowded && isPlain(bookmark) && taken.has(place);
    taken.add(place);
    return !isHidden;
  };
  // Two markers can stand at one time.
  return [...groupBy(bookmarks, ({ time }) => time)].flatMap(([time, together]) =>
    together.map((bookmark, index) => {
      const key = `${time} ${index}`;
      // Neither a press nor typing ends because the view moves on.
      if (!isInSight(bookmark) && time !== draggedTime && key !== edited) return null;
      return (
        <TimelineBookmarkMarker
          key={key}
          id={key}
          bookmark={bookmark}
          hasBar={(bookmark.duration ?? 0) > NARROWEST_BAR_PX * span.pixel}
          drag={drag}
          isEditing={key === edited}
          onEdit={setEdited}
        />
      );
    }),
  );
});
