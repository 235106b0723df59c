/*
 * Makes captions from speech or from a chosen subtitle file, and reports how that went. Both ways
 * hand their promise to one function, which clears the old outcome, waits, and then gives the new
 * one to whichever panel is mounted. The panel registers its state setter in a module variable
 * while it is mounted, so a run can outlive the panel that began it. The step shown on the button
 * comes from the shared speech steps, and diagnostics of the transcription scope block generating.
 */
import { CircleAlert, Upload } from 'lucide-react';
import { type ChangeEvent, useEffect, useRef, useState } from 'react';
import { toast } from 'sonner';
import { type CaptionsOutcome, generateCaptions, importCaptions } from '../../../automation/run-captions.ts';
import { useSpeechSteps } from '../../../automation/tool-runs.ts';
import type { Editor } from '../../../editor/editor.ts';
import type { DiagnosticRegistration } from '../../../editor/managers/diagnostics-manager.ts';
import { rememberOpen } from '../../../editor/remember-open.ts';
import { TRANSCRIPTION_DIAGNOSTICS_SCOPE as scope } from '../../../editor/transcription-diagnostics.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { TRANSCRIPTION_LANGUAGES } from '../../../transcription/languages.ts';
import {
  type AccuracyPreference,
  getTranscriptionModel,
  hasWebGPU,
  pickTranscriptionModel,
} from '../../../transcription/speech/models.ts';
import { Alert } from '../../../ui/alert.tsx';
import { Button } from '../../../ui/button.tsx';
import { SectionField, SectionFields } from '../../../ui/section.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '../../../ui/tooltip.tsx';
import { PanelView } from '../panel-view.tsx';
import { Choice } from './choice.tsx';
import { RunButton } from './run-button.tsx';

const ACCURACIES = { auto: '자동 (추천)', fast: '빠름', accurate: '정확 (그래픽카드 필요)' };
/**
 * Automatic detection comes first, then the languages in their own order, keyed by code.
 */
const LANGUAGES: Record<string, string> = {
  auto: '자동 감지',
  ...Object.fromEntries(TRANSCRIPTION_LANGUAGES.map(({ code, name }) => [code, name])),
};

/** Of the panel that is open now, which need not be the one that began the run. */
let showInPanel: ((outcome: CaptionsOutcome) => void) | null = null;

/**
 * The project is remembered before the wait, because by the end the user may have opened another.
 * With the panel open on the same project the whole outcome is shown there. Otherwise only an
 * error is told, as a toast: if the panel was closed during a run that ends with two warnings and
 * no error, nothing appears.
 */
async function follow(editor: Editor, run: Promise<CaptionsOutcome>): Promise<void> {
  const isSameProject = rememberOpen(editor, 'project');
  // An empty outcome takes the error and warnings of the previous run off the panel.
  showInPanel?.({});
  const outcome = await run;
  // Read again after the wait, since the panel may have been closed or opened anew meanwhile.
  if (showInPanel && isSameProject()) showInPanel(outcome);
  else if (outcome.error) toast.error(outcome.error);
}

/** The outcome stands under the button, which is often the last thing in view. */
const reveal = (element: HTMLElement | null) => void element?.scrollIntoView({ block: 'nearest' });

/** Captions from the speech of the scene, or from a subtitle file. */
export function Captions() {
  const editor = useEditor();
  const problems = useEditor(({ diagnostics }) => diagnostics.getActive({ scope }));
  const { captions: step, shorts } = useSpeechSteps();
  // Starts at Korean and not at automatic detection.
  const [language, setLanguage] = useState('ko');
  const [preference, setPreference] = useState<AccuracyPreference>('auto');
  // The state starts as an empty object and is emptied again before a run, so warnings needs a
  // default for its length to be read.
  const [{ error, warnings = [] }, setOutcome] = useState<CaptionsOutcome>({});
  const picker = useRef<HTMLInputElement>(null);

  // The setter stands for the mounted panel. Clearing it on unmount is what sends a late error to
  // a toast instead of to a panel that is gone.
  useEffect(() => {
    showInPanel = setOutcome;
    return () => {
      showInPanel = null;
    };
  }, []);

  const importChosen = ({ target }: ChangeEvent<HTMLInputElement>) => {
    // Taken before the input is cleared, because clearing also empties its file list.
    const file = target.files?.[0];
    // Without this, choosing the same file twice in a row would raise no change event, and the
    // second import would not start.
    target.value = '';
    if (file) void follow(editor, importCaptions({ editor, file }));
  };

  // Problems are shown only while no captions run is going. They disable generating, as a shorts
  // run does, but not importing, which waits only for a captions run.
  return (
    <PanelView
      title="자막"
      className="h-auto border-t"
      actions={
        <>
          {step === null && problems.map((problem) => <Problem key={problem.id} problem={problem} />)}
          <Button
            variant="outline"
            size="sm"
            disabled={step !== null}
            onClick={() => picker.current?.click()}
          >
            <Upload />
            가져오기
          </Button>
          <input ref={picker} type="file" accept=".srt,.ass" hidden onChange={importChosen} />
        </>
      }
    >
      <SectionFields>
        <SectionField label="정확도">
          <Choice label="정확도" names={ACCURACIES} value={preference} onChange={setPreference} />
          <ModelLine preference={preference} />
        </SectionField>
        <SectionField label="언어">
          <Choice
            label="언어"
            placeholder="언어 선택"
            names={LANGUAGES}
            value={language}
            onChange={setLanguage}
          />
        </SectionField>
        <RunButton
          step={step}
          disabled={problems.length > 0 || shorts !== null}
          onClick={() => follow(editor, generateCaptions({ editor, language, preference }))}
        >
          자막 생성
        </RunButton>
        {error && (
          <Alert ref={reveal} variant="destructive" className="wrap-anywhere p-3 text-xs">
            {error}
          </Alert>
        )}
        {warnings.length > 0 && (
          <ul
            ref={reveal}
            className="flex flex-col gap-1 rounded-lg border border-caution/40 bg-caution/10 p-3 text-caution text-xs"
          >
            {warnings.map((warning) => (
              <li key={warning}>{warning}</li>
            ))}
          </ul>
        )}
      </SectionFields>
    </PanelView>
  );
}

/**
 * The button shows just an icon, so the message is given both as its label for screen readers and
 * as the tooltip.
 */
const Problem = ({ problem: { message, severity } }: { problem: DiagnosticRegistration }) => (
  <Tooltip>
    <TooltipTrigger asChild>
      <Button
        variant={severity === 'caution' ? 'caution' : 'destructive-foreground'}
        size="icon"
        className="size-7"
        aria-label={message}
      >
        <CircleAlert className="size-4" />
      </Button>
    </TooltipTrigger>
    <TooltipContent>{message}</TooltipContent>
  </Tooltip>
);

/**
 * Names the model that the chosen accuracy leads to in this browser. The model is picked from both
 * the preference and the WebGPU check, so the line changes as soon as another accuracy is chosen.
 */
function ModelLine({ preference }: { preference: AccuracyPreference }) {
  // Null means not checked yet, which differs from false: the line stays away until the answer is
  // in, so the note about missing WebGPU doesn't flash up first.
  const [hasGpu, setHasGpu] = useState<boolean | null>(null);
  // An effect may return only a cleanup function or nothing, so void drops the promise.
  useEffect(() => void hasWebGPU().then(setHasGpu), []);
  if (hasGpu === null) return null;
  const { name, description } = getTranscriptionModel({
    id: pickTranscriptionModel({ hasWebGPU: hasGpu, preference }),
  });
  // The note on the lighter model is left out for the fast preference, which doesn't ask for a
  // graphics card.
  return (
    <p className="break-keep text-muted-foreground text-xs">
      {name} · {description}
      {!hasGpu && preference !== 'fast' && ' · 이 브라우저엔 WebGPU 가 없어 더 가벼운 모델로 돌아갑니다'}
    </p>
  );
}
