/*
 * Lists the automatic editing tools and starts the chosen one on the single selected clip. The
 * panel reads the selection once as a ClipToolInput and hands it to the rows, which judge for
 * themselves whether they accept that clip. Three rows are drawn from a table of texts, an
 * acceptance test and a run function, while captions and shorts are components of their own
 * because they open options below their row. What is running comes from the tool-runs hooks and
 * not from state kept here.
 */
import { Activity, Captions as CaptionsIcon, Film, VolumeOff } from 'lucide-react';
import { useState } from 'react';
import { toast } from 'sonner';
import type { ClipToolInput } from '../../../automation/clip-job.ts';
import { canSceneSplit, runSceneSplit } from '../../../automation/shots/run-scene-split.ts';
import { runMarkBeats } from '../../../automation/sound/run-mark-beats.ts';
import { runRemoveSilence } from '../../../automation/sound/run-remove-silence.ts';
import { type ClipJob, useSpeechSteps, useToolRuns } from '../../../automation/tool-runs.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { canElementHaveAudio, hasMediaId } from '../../../model/elements/kinds.ts';
import { findMediaAsset } from '../../../model/elements/queries.ts';
import { PanelView } from '../panel-view.tsx';
import { Captions } from './captions.tsx';
import { ShortsTool } from './shorts-tool.tsx';
import { hintFor, ToolRow } from './tool-row.tsx';

/**
 * Spread into the jobs that listen to sound. A kind of element that can have audio isn't enough:
 * the clip must also have a media id.
 */
const SOUNDING = {
  kind: '소리가 있는',
  accepts: ({ element }: ClipToolInput) => canElementHaveAudio(element) && hasMediaId(element),
};

/**
 * The keys are checked against ClipJob, so a new job fails type checking until it has an entry. It
 * also needs its own JobRow in the panel before it can be seen.
 */
const JOBS = {
  scenes: {
    icon: Film,
    title: '장면 바뀔 때마다 자르기',
    busyTitle: '장면 찾는 중…',
    description: '컷이 바뀌는 지점을 찾아 클립을 나눠요',
    kind: '영상',
    accepts: canSceneSplit,
    run: runSceneSplit,
  },
  silence: {
    icon: VolumeOff,
    title: '무음 구간 제거',
    busyTitle: '무음 찾는 중…',
    description: '0.4초 넘게 조용한 곳을 잘라 내요',
    ...SOUNDING,
    run: runRemoveSilence,
  },
  beats: {
    icon: Activity,
    title: '비트에 표시 찍기',
    busyTitle: '비트 찾는 중…',
    description: '소리가 커지는 곳마다 마커 — 컷 맞출 때',
    ...SOUNDING,
    run: runMarkBeats,
  },
} satisfies Record<ClipJob, unknown>;

/** Tools that edit for the user. */
export function AutomationPanel() {
  const picked = usePickedClip();
  // Closing the row unmounts Captions, so the language, accuracy and last outcome chosen there
  // start afresh when it opens again.
  const [showsCaptions, setShowsCaptions] = useState(false);
  // The row spins for captions only while it is closed; when it is open, the button inside shows
  // the step.
  const { captions } = useSpeechSteps();
  return (
    <PanelView title="자동화">
      <div data-tavo-panel="automation" className="flex flex-col gap-1">
        <p className="truncate px-2 pb-1 text-muted-foreground text-xs" title={picked?.element.name}>
          {picked ? (
            <>
              고른 클립: <b className="text-foreground">{picked.element.name}</b>
            </>
          ) : (
            '클립을 하나 고르고 아래에서 누르세요.'
          )}
        </p>
        <ToolRow
          icon={CaptionsIcon}
          title="자막 자동 만들기"
          description="말소리를 받아써서 자막 트랙으로"
          busy={captions !== null && !showsCaptions}
          expanded={showsCaptions}
          onClick={() => setShowsCaptions(!showsCaptions)}
        >
          {showsCaptions && <Captions />}
        </ToolRow>
        <JobRow job="scenes" picked={picked} />
        <ShortsTool picked={picked} />
        <JobRow job="silence" picked={picked} />
        <JobRow job="beats" picked={picked} />
      </div>
    </PanelView>
  );
}

/** The one selected clip, as the tools take it. */
function usePickedClip(): ClipToolInput | null {
  const editor = useEditor();
  const element = useEditor(({ selection, timeline }) => {
    // Two or more selected clips count as none, since a tool works on exactly one.
    const [first, second] = selection.getSelectedElements();
    return first && !second ? timeline.getElementByRef(first) : null;
  });
  const asset = useEditor(
    ({ media }) => element && findMediaAsset({ element, mediaAssets: media.getAssets() }),
  );
  // A clip whose asset isn't found is still picked; its mediaFile is then undefined.
  return element && { editor, element, mediaFile: asset?.file };
}

function JobRow({ job, picked }: { job: ClipJob; picked: ClipToolInput | null }) {
  const { icon, title, busyTitle, description, kind, accepts, run } = JOBS[job];
  // One value covers these jobs, so while one runs the other job rows are disabled too, but only
  // the running one spins.
  const running = useToolRuns((runs) => runs.job);
  // No clip at all isn't a wrong clip: the row stays enabled, and a click then tells the user to
  // pick one.
  const isWrongClip = picked !== null && !accepts(picked);
  return (
    <ToolRow
      icon={icon}
      title={running === job ? busyTitle : title}
      description={description}
      hint={isWrongClip ? hintFor(kind) : undefined}
      busy={running === job}
      disabled={running !== null || isWrongClip}
      onClick={() => (picked ? run(picked) : toast.info('타임라인에서 클립을 하나 고른 뒤 누르세요'))}
    />
  );
}
