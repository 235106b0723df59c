import { Snowflake } from 'lucide-react';
import { FreezeFrameCommand } from '../../../editor/commands/clip-tools.ts';
import type { Editor } from '../../../editor/editor.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { useAtPlayhead } from '../../../editor/use-playhead-time.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import { findFreezeTarget } from '../../../model/timeline/freeze.ts';
import { ToolbarButton } from './toolbar-button.tsx';

function findTarget(playheadTime: MediaTime, { scenes, selection }: Editor) {
  const tracks = scenes.getActiveSceneOrNull()?.tracks;
  return tracks && findFreezeTarget({ tracks, selection: selection.getSelectedElements(), playheadTime });
}

export function FreezeFrameButton() {
  const editor = useEditor();
  const canFreeze = useAtPlayhead((time) => Boolean(findTarget(time, editor)));
  const freeze = () => {
    const playheadTime = editor.playback.getCurrentTime();
    const target = findTarget(playheadTime, editor);
    if (target) editor.command.execute({ command: new FreezeFrameCommand({ ...target, playheadTime }) });
  };
  return (
    <ToolbarButton
      icon={<Snowflake />}
      tooltip={canFreeze ? '정지 프레임 (재생 헤드에서 3초)' : '정지 프레임 — 재생 헤드를 클립 안쪽에 두세요'}
      disabled={!canFreeze}
      onClick={freeze}
    />
  );
}
