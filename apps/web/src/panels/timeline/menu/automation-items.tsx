import { Activity, Film, VolumeX, Wand } from 'lucide-react';
import { canSceneSplit, runSceneSplit } from '../../../automation/shots/run-scene-split.ts';
import { runMarkBeats } from '../../../automation/sound/run-mark-beats.ts';
import { runRemoveSilence } from '../../../automation/sound/run-remove-silence.ts';
import { useToolRuns } from '../../../automation/tool-runs.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { canElementHaveAudio, hasMediaId } from '../../../model/elements/kinds.ts';
import { findMediaAsset } from '../../../model/elements/queries.ts';
import type { TrackElement } from '../../../model/elements/types.ts';
import { ContextMenuItem } from '../../../ui/context-menu.tsx';
import { Submenu } from './submenu.tsx';

const hasSoundFile = ({ element }: { element: TrackElement }) =>
  canElementHaveAudio(element) && hasMediaId(element);

const TOOLS = [
  {
    job: 'scenes',
    Icon: Film,
    name: '장면 분할 (자동)',
    busy: '장면 찾는 중…',
    fits: canSceneSplit,
    run: runSceneSplit,
  },
  {
    job: 'silence',
    Icon: VolumeX,
    name: '무음 구간 제거',
    busy: '무음 찾는 중…',
    fits: hasSoundFile,
    run: runRemoveSilence,
  },
  {
    job: 'beats',
    Icon: Activity,
    name: '비트에 표시 찍기',
    busy: '비트 찾는 중…',
    fits: hasSoundFile,
    run: runMarkBeats,
  },
] as const;

/** The tools that measure a clip's file and edit by what they find. They take turns, and tell their own outcome. */
export function AutomationMenuItems({ element }: { element: TrackElement }) {
  const editor = useEditor();
  const running = useToolRuns((state) => state.job);
  const tools = TOOLS.filter(({ fits }) => fits({ element }));
  if (tools.length === 0) return null;
  const mediaFile = findMediaAsset({ element, mediaAssets: editor.media.getAssets() })?.file;
  return (
    <Submenu icon={<Wand />} name="자동 도구">
      {tools.map(({ job, Icon, name, busy, run }) => (
        <ContextMenuItem
          key={job}
          icon={<Icon />}
          disabled={running !== null}
          onClick={() => void run({ editor, element, mediaFile })}
        >
          {running === job ? busy : name}
        </ContextMenuItem>
      ))}
    </Submenu>
  );
}
