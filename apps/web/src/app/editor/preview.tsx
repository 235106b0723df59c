import { create } from 'zustand';
import { useEditor } from '../../editor/use-editor.ts';
import { useAtPlayhead } from '../../editor/use-playhead-time.ts';
import { getBookmarksActiveAtTime } from '../../model/timeline/bookmarks.ts';
import {
  createPreviewOverlayControl,
  isPreviewOverlayVisible,
  mergePreviewOverlaySources,
} from '../../model/timeline/preview-overlays.ts';
import {
  getBookmarkPreviewOverlaySource,
  bookmarkNotesPreviewOverlay as notes,
} from '../../panels/preview/bookmark-notes.tsx';
import { PreviewPanel } from '../../panels/preview/preview-panel.tsx';

interface PreviewState {
  /** By overlay id; one that is missing has its default. */
  readonly overlays: Readonly<Record<string, boolean>>;
  setOverlayVisibility(change: { overlayId: string; isVisible: boolean }): void;
}

const usePreviewStore = create<PreviewState>()((set, get) => ({
  overlays: {},
  setOverlayVisibility: ({ overlayId, isVisible }) =>
    set({ overlays: { ...get().overlays, [overlayId]: isVisible } }),
}));

/** The preview with what the page lays over it: the notes of the markers under the playhead. */
export function Preview() {
  const { playback } = useEditor();
  const { overlays, setOverlayVisibility } = usePreviewStore();
  const bookmarks = useEditor(({ scenes }) => scenes.getActiveSceneOrNull()?.bookmarks) ?? [];
  // Drawn anew when other markers are under the playhead, not with every frame.
  useAtPlayhead((time) =>
    getBookmarksActiveAtTime({ bookmarks, time })
      .map((bookmark) => bookmark.time)
      .join(),
  );
  const { definitions, instances } = mergePreviewOverlaySources({
    sources: [
      getBookmarkPreviewOverlaySource({
        bookmarks,
        time: playback.getCurrentTime(),
        isVisible: isPreviewOverlayVisible({ overlay: notes, overlays }),
      }),
    ],
  });
  return (
    <PreviewPanel
      overlayControls={definitions.map((overlay) => createPreviewOverlayControl({ overlay, overlays }))}
      overlayInstances={instances}
      onOverlayVisibilityChange={setOverlayVisibility}
    />
  );
}
