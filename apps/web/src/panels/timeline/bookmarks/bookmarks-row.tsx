import type { MouseEventHandler, WheelEventHandler } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { TIMELINE_BOOKMARK_ROW_HEIGHT_PX } from '../../../model/timeline/layout.ts';
import type { BookmarkDragController } from './bookmark-drag-controller.ts';
import { TimelineBookmarkMarker } from './bookmark-marker.tsx';

interface BookmarksRowProps {
  zoomLevel: number;
  drag: BookmarkDragController;
  onMouseDown: MouseEventHandler;
  onClick: MouseEventHandler;
  onWheel: WheelEventHandler;
}

/** The scene's markers under the ruler; between them the row is a part of the ruler. */
export function TimelineBookmarksRow({ zoomLevel, drag, ...handlers }: BookmarksRowProps) {
  const bookmarks = useEditor(({ scenes }) => scenes.getActiveSceneOrNull()?.bookmarks) ?? [];
  return (
    <div className="relative overflow-hidden" style={{ height: TIMELINE_BOOKMARK_ROW_HEIGHT_PX }}>
      <button
        type="button"
        tabIndex={-1}
        aria-label="Timeline ruler"
        className="absolute inset-0 cursor-default"
        {...handlers}
      />
      {bookmarks.map((bookmark) => {
        // Two markers can stand at one time.
        const order = bookmarks.filter(({ time }) => time === bookmark.time).indexOf(bookmark);
        return (
          <TimelineBookmarkMarker
            key={`${bookmark.time} ${order}`}
            bookmark={bookmark}
            zoomLevel={zoomLevel}
            drag={drag}
          />
        );
      })}
    </div>
  );
}
