import type { MouseEventHandler, WheelEventHandler } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { groupBy } from '../../../lib/group-by.ts';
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
      {/* Two markers can stand at one time. */}
      {[...groupBy(bookmarks, ({ time }) => time).values()].flatMap((together) =>
        together.map((bookmark) => (
          <TimelineBookmarkMarker
            key={`${bookmark.time} ${together.indexOf(bookmark)}`}
            bookmark={bookmark}
            zoomLevel={zoomLevel}
            drag={drag}
          />
        )),
      )}
    </div>
  );
}
