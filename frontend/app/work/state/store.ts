import { create } from 'zustand';
import { messageOf, reasonOf, type User, type Workflow, type WorkflowNode } from '../../../lib/api/index.ts';
import { whileSending } from '../../../lib/host/sending.ts';
import { valueAt } from '../../../lib/runs/references.ts';
import type { RunSummary } from '../../../lib/runs/run-store.ts';
import type { NewNode } from '../rules/drags.ts';
import { HOME_VIEW, type View } from '../rules/geometry.ts';
import { autoLayout, contentOf, wordingOf } from '../rules/layout.ts';
import type { Link } from '../rules/links.ts';
import type { Models } from '../rules/models.ts';
import type { CanvasNode, Point } from '../rules/nodes.ts';
import type { Results } from '../rules/results.ts';

/** What a save keeps. */
interface Work extends Results {
  workflow?: Workflow;
  nodes: CanvasNode[];
}

/** How the work stands to the service. */
interface Standing {
  user?: User;
  models: Models;
  /** As this page last read or saved it: what differs was made or chosen here. */
  savedWorkflow?: Workflow;
  /** The `wordingOf` the nodes whose save was never answered: the service may have them. */
  sentWording?: string | undefined;
  /** The nodes as they were last opened, saved or taken from a round: what differs is the user's edit. */
  untouched: CanvasNode[];
  /** The name under which the workflow was last opened or saved. */
  openedName: string;
  dirty: boolean;
  /** Another workflow was merged in: the next save makes a new one. */
  merged: boolean;
  /** The id of the workflow that this one was saved from: its jobs go on for this one. */
  copyOf: string;
  roundId: string;
  rounds: RunSummary[];
}

/** What is under way. */
interface Activity {
  busy: boolean;
  /** Why the page can't be opened. */
  failure: string;
  /** "queued" or "running", by `jobKey`; empty until that is known. */
  jobStates: Record<string, string>;
  error: string;
  info: string;
}

/** What only the screen knows. */
interface Screen {
  view: View;
  selected: string;
  /** The node whose output point was clicked: the next card clicked is linked to it. */
  linkFrom: string;
  /** A link on its way to the pointer. */
  drawnLink?: { from: string; tip: Point };
  linkMenu?: Link;
  /** Nodes whose slots the user has folded. */
  advancedOff: string[];
  /** What is being written to go on with a node's chat. */
  questions: Record<string, string>;
  /** The side panel shows what adds such a node, in place of the selected one. */
  addList?: NewNode;
  addValue: string;
}

export type CanvasState = Work & Standing & Activity & Screen;

export const useCanvas = create<CanvasState>(() => ({
  nodes: [],
  outputs: {},
  chats: {},
  states: {},
  models: {},
  untouched: [],
  openedName: '',
  dirty: false,
  merged: false,
  copyOf: '',
  roundId: '',
  rounds: [],
  busy: false,
  failure: '',
  jobStates: {},
  error: '',
  info: '',
  view: HOME_VIEW,
  selected: '',
  linkFrom: '',
  advancedOff: [],
  questions: {},
  addValue: '',
}));

export const { getState: get, setState: set } = useCanvas;

/** Whether the nodes are those of a round, with what was made of them since; the workflow was saved with others. */
export const isOfRound = ({ untouched, savedWorkflow }: CanvasState) =>
  savedWorkflow !== undefined && contentOf(untouched) !== contentOf(autoLayout(savedWorkflow));

/** Whether the user has changed the nodes. Where the cards of a round were pushed to is no loss. */
export function hasEditedNodes(state: CanvasState): boolean {
  const textOf = isOfRound(state) ? wordingOf : contentOf;
  return textOf(state.nodes) !== textOf(state.untouched);
}

/** Whether there is a question that was not sent yet. Without a chat, none is shown. */
const hasQuestion = ({ nodes, outputs, questions }: CanvasState) =>
  nodes.some(({ id }) => questions[id] && valueAt(outputs, id));

/** Whether the user has made something of the workflow that no save and no round has. */
export const hasUnsavedWork = (state: CanvasState) =>
  state.workflow !== undefined &&
  (state.workflow.name !== state.openedName ||
    hasEditedNodes(state) ||
    hasLooseImport(state) ||
    hasQuestion(state));

/** Whether an imported result is on this page only. The nodes of a built-in workflow have no marks of their own. */
export const hasLooseImport = ({ savedWorkflow, nodes, outputs }: CanvasState) =>
  savedWorkflow?.builtin === true && nodes.some(({ id, since }) => since && valueAt(outputs, id));

/** A node that was edited can be run anew while the job for what it was goes on. */
export const jobKey = ({ id, since = '' }: Pick<WorkflowNode, 'id' | 'since'>) => `${id} ${since}`;

export const findNode = (id: string, { nodes } = get()) => nodes.find((node) => node.id === id);

export const select = (selected: string) => set({ selected, ...(selected && { addList: undefined }) });

/** Changes a node, and nothing that it has made. */
export function patchNode(id: string, changes: Partial<CanvasNode>): void {
  set(({ nodes }) => ({
    nodes: nodes.map((node) => (node.id === id ? { ...node, ...changes } : node)),
    dirty: true,
  }));
}

/**
 * Everything that waits for the service runs in here, from its first request to its last, so that a second press
 * starts nothing twice. A task refuses by throwing the words to show; its result is then undefined.
 */
export async function whileBusy<Result>(task: () => Promise<Result>): Promise<Result | undefined> {
  if (get().busy) return undefined;
  set({ busy: true, error: '', info: '' });
  try {
    return await task();
  } catch (error) {
    set({ error: reasonOf(error), info: '' });
    return undefined;
  } finally {
    set({ busy: false });
  }
}

/** For what is carried out though another tool is chosen meanwhile. The task may say earlier that all is sent. */
export const sendWhileBusy = <Result>(task: (onSent: () => void) => Promise<Result>) =>
  whileBusy(() =>
    whileSending(async (end) => {
      const result = await task(end);
      end(get().error);
      return result;
    }),
  );

/** For `catch`: passes a failure on, behind the words that say what failed. */
export const failWith =
  (words: string) =>
  (error: unknown): never => {
    throw new Error(words + messageOf(error, '연결 오류'));
  };
