import { create } from 'zustand';
import type { Editor } from '../editor/editor.ts';
import { useEditor } from '../editor/use-editor.ts';

export type ClipJob = 'scenes' | 'silence' | 'beats';

/** What the run is doing, in words for the user. In a project these two take turns: both recognise speech. */
interface SpeechSteps {
  readonly captions: string | null;
  readonly shorts: string | null;
}

interface ToolRuns {
  /** These three take turns. */
  readonly job: ClipJob | null;
  /** By the id of the project that the run is for. */
  readonly speech: Readonly<Record<string, SpeechSteps>>;
}

const IDLE: SpeechSteps = { captions: null, shorts: null };

/** What runs in this page: a run outlives the panel or menu that started it. */
export const useToolRuns = create<ToolRuns>(() => ({ job: null, speech: {} }));

const getOpenProjectId = ({ project }: Pick<Editor, 'project'>) =>
  project.getActiveOrNull()?.metadata.id ?? '';

/** Those of the open project. */
export function useSpeechSteps(): SpeechSteps {
  const projectId = useEditor(getOpenProjectId);
  return useToolRuns(({ speech }) => speech[projectId] ?? IDLE);
}

/** Gives what shows the steps of a run that begins now, with null at its end. */
export function stepsFor(editor: Editor, tool: keyof SpeechSteps): (step: string | null) => void {
  const projectId = getOpenProjectId(editor);
  return (step) =>
    useToolRuns.setState(({ speech }) => ({
      speech: { ...speech, [projectId]: { ...IDLE, ...speech[projectId], [tool]: step } },
    }));
}
