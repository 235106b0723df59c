import { useEditor } from '../../editor/use-editor.ts';
import { hasMediaId } from '../../model/elements/kinds.ts';
import {
  audioActionTarget,
  canToggleSourceAudio,
  type SourceAudioAction,
  sourceAudioAction,
} from '../../model/elements/source-audio.ts';
import type { ElementRef } from '../../model/elements/types.ts';

/** The film whose sound can be separated or brought back now, and which of it; both null when there is none. */
export function useSourceAudio(): { target: ElementRef | null; action: SourceAudioAction | null } {
  const [target, action] = useEditor(({ scenes, selection, timeline, media }) => {
    const tracks = scenes.getActiveSceneOrNull()?.tracks;
    const target = tracks && audioActionTarget({ tracks, selection: selection.getSelectedElements() });
    const element = target && timeline.getElementByRef(target);
    const asset =
      element && hasMediaId(element) && media.getAssets().find(({ id }) => id === element.mediaId);
    const isPossible = element && canToggleSourceAudio(element, asset || null);
    return isPossible ? ([target, sourceAudioAction({ tracks, element })] as const) : [null, null];
  });
  return { target, action };
}
