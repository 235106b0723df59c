import { ClipboardPaste, Eye, EyeOff, Trash2, Volume2, VolumeX } from 'lucide-react';
import { useEditor } from '../../../editor/use-editor.ts';
import { canTrackBeHidden, canTrackHaveAudio } from '../../../model/project/tracks.ts';
import { ContextMenuItem } from '../../../ui/context-menu.tsx';
import { ActionMenuItem } from './action-menu-item.tsx';

/** For the empty part of a row. */
export function TrackMenuItems({ trackId }: { trackId: string }) {
  const { timeline } = useEditor();
  const track = useEditor((editor) => editor.timeline.getTrackById({ trackId }));
  const mainTrackId = useEditor(({ scenes }) => scenes.getActiveSceneOrNull()?.tracks.main.id);
  if (!track) return null;
  const isMuted = canTrackHaveAudio(track) && track.muted;
  const isHidden = canTrackBeHidden(track) && track.hidden;
  return (
    <>
      <ActionMenuItem icon={<ClipboardPaste />} action="paste-copied">
        Paste elements
      </ActionMenuItem>
      <ContextMenuItem
        icon={isMuted ? <Volume2 /> : <VolumeX />}
        onClick={() => timeline.toggleTrackMute({ trackId })}
      >
        {isMuted ? '트랙 음소거 해제' : '트랙 음소거'}
      </ContextMenuItem>
      <ContextMenuItem
        icon={isHidden ? <Eye /> : <EyeOff />}
        onClick={() => timeline.toggleTrackVisibility({ trackId })}
      >
        {isHidden ? '트랙 보이기' : '트랙 숨기기'}
      </ContextMenuItem>
      {trackId !== mainTrackId && (
        <ContextMenuItem
          variant="destructive"
          icon={<Trash2 />}
          onClick={() => timeline.removeTrack({ trackId })}
        >
          트랙 삭제
        </ContextMenuItem>
      )}
    </>
  );
}
