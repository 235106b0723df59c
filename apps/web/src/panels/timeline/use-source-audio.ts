import { useEditor } from '../../editor/use-editor.ts';
import { findSourceAudioToggle, type SourceAudioAction } from '../../model/elements/source-audio.ts';
import type { ElementRef } from '../../model/elements/types.ts';

/** The film whose sound can be separated or brought back now, and which of it; both null when there is none. */
export function useSourceAudio(): { target: ElementRef | null; action: SourceAudioAction | null } {
  const [target, action] = useEditor(({ scenes, selection, media }) => {
    const tracks = scenes.getActiveSceneOrNull()?.tracks;
    const found =
      tracks &&
      findSourceAudioToggle({
        tracks,
        selection: selection.getSelectedElements(),
        mediaAssets: media.getAssets(),
      });
    return [found?.target ?? null, found?.action ?? null] as const;
  });
  return { target, action };
}
