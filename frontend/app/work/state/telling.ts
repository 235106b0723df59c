import { statusOf, studioApi, type WorkflowNode } from '../../../lib/api/index.ts';
import { keepResult, type Told } from '../../../lib/runs/kept.ts';
import { readRunMirror } from '../../../lib/runs/mirrors.ts';
import { noteValues, showsEarlierRound, tellRound } from './round.ts';
import { takeStored } from './saving.ts';
import { findNode, get, set } from './store.ts';

/** What to say when a round does not take a result. */
interface Refusals {
  tooLarge: string;
  roundGone: string;
}

/** Nothing when only the line was lost: the value goes with the next change. */
async function whyRefused(roundId: string, nodeId: string, why: Refusals): Promise<string> {
  if (readRunMirror(roundId)?.truncated?.includes(nodeId)) return why.tooLarge;
  const status = await studioApi.getWorkflowRun(roundId).then(() => 200, statusOf);
  return status === 404 || status === 403 ? why.roundGone : '';
}

/** A node as it was when its result was made. */
type Then = Pick<WorkflowNode, 'id' | 'since'>;

/**
 * Gives a node its result: on its card, in the round that it was made in, and at once in the saved workflow, where it may
 * still be as it was `before`. False when the workflow could not be reached.
 */
export async function tellNode(
  node: Then,
  told: Told,
  roundId: string,
  why: Refusals,
  before = node,
): Promise<boolean> {
  const { id, since } = node;
  const { value, chat, sid } = told;
  const isCurrent = roundId === get().roundId;
  const isShown = findNode(id)?.since === since && (isCurrent || !(await showsEarlierRound()));
  if (isShown)
    set(({ nodes, outputs, chats, states }) => ({
      nodes: nodes.map((one) => (one.id === id && chat ? { ...one, sid } : one)),
      outputs: { ...outputs, [id]: value },
      chats: chat ? { ...chats, [id]: chat } : chats,
      states: { ...states, [id]: 'done' },
    }));
  if (isShown && !isCurrent) noteValues({ [id]: value });
  if (!(await tellRound(roundId, node, told))) {
    const error = await whyRefused(roundId, id, why);
    if (error) set({ error });
  }
  const { workflow } = get();
  try {
    const stored = workflow && (await keepResult(workflow, before, told, since));
    if (stored && isShown) takeStored(stored);
    return true;
  } catch {
    return false;
  }
}
