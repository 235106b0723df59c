import type { ElementRef, ElementUpdates, TrackElement } from '../model/elements/types.ts';
import { findElementInSceneTracks } from '../model/project/scene-tracks.ts';
import { useEditor } from './use-editor.ts';

/**
 * A clip as the whole editor shows it while a value is dragged or typed, and the way to change it live:
 *
 *     onDrag:    (volume) => previewUpdates({ params: { ...renderElement.params, volume } }),
 *     onRelease: commit,   // one step of the history
 *
 * `fallback` is shown when the scene doesn't hold the clip.
 */
export function useElementPreview<Element extends TrackElement>(
  input: ElementRef & { fallback: Element },
): {
  renderElement: Element;
  previewUpdates: (updates: ElementUpdates) => void;
  commit: () => void;
} {
  const { trackId, elementId, fallback } = input;
  const { timeline } = useEditor();
  const shown = useEditor((editor) => {
    const tracks = editor.timeline.getPreviewTracks();
    return tracks && findElementInSceneTracks({ tracks, trackId, elementId });
  });
  return {
    // A clip never changes its type.
    renderElement: (shown as Element | null) ?? fallback,
    previewUpdates: (updates) => timeline.previewElements({ updates: [{ elementId, updates }] }),
    commit: () => timeline.commitPreview(),
  };
}
