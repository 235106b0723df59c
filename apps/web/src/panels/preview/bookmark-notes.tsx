import type { MediaTime } from '../../model/time/types.ts';
import { getBookmarksActiveAtTime } from '../../model/timeline/bookmarks.ts';
import type {
  PreviewOverlayDefinition,
  PreviewOverlaySourceResult,
} from '../../model/timeline/preview-overlays.ts';
import type { Bookmark } from '../../model/timeline/types.ts';

export const bookmarkNotesPreviewOverlay: PreviewOverlayDefinition = {
  id: 'bookmark-notes',
  label: '마커 메모 표시',
  defaultVisible: true,
};

/** The notes of the markers under the playhead, for the corner of the preview. */
export function getBookmarkPreviewOverlaySource(input: {
  bookmarks: readonly Bookmark[];
  time: MediaTime;
  isVisible: boolean;
}): PreviewOverlaySourceResult {
  const noted = getBookmarksActiveAtTime(input).filter(({ note }) => note?.trim());
  const isEmpty = !input.isVisible || noted.length === 0;
  return {
    definitions: [bookmarkNotesPreviewOverlay],
    instances: isEmpty
      ? []
      : [
          {
            id: bookmarkNotesPreviewOverlay.id,
            mount: { kind: 'hud', anchor: 'top-left', order: 0 },
            render: () => <BookmarkNotes bookmarks={noted} />,
          },
        ],
  };
}

const BookmarkNotes = ({ bookmarks }: { bookmarks: readonly Bookmark[] }) => (
  <div aria-live="polite" className="flex flex-col items-start gap-1">
    {bookmarks.map(({ time, note, color }) => (
      <p
        key={`${time} ${note}`}
        className="max-w-[min(200px,50vw)] rounded-sm border-l-[3px] border-primary bg-black/50 px-2 py-1 text-white text-xs backdrop-blur-sm"
        style={{ borderLeftColor: color }}
      >
        {note}
      </p>
    ))}
  </div>
);
