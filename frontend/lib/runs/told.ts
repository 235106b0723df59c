/**
 * The one way by which a node gets a result, whoever brings it: a job that has ended, the node's window, an import. What
 * holds results (the saved workflow, a round, the Canvas's page) takes one by the same rule, so that it may come twice,
 * from two pages, and in any order:
 *
 *   the node was edited since          it has another mark: refused
 *   it holds what was chosen later     refused
 *   else                               taken, with the time at which the user asked for it, or chose it
 */
import {
  type Generation,
  isFinal,
  type NodeChat,
  statusOf,
  studioApi,
  type Workflow,
  type WorkflowNode,
} from '../api/index.ts';
import { inTurn } from '../base/turns.ts';
import { saveNodeChat } from './chats.ts';
import type { RunMirror } from './mirrors.ts';
import { applyRunReply, readRun } from './run-store.ts';

/** A model may answer a question in several pieces; of pictures, films and sounds the first counts. */
export const resultOf = ({ modality, outputs }: Pick<Generation, 'modality' | 'outputs'>): string =>
  modality === 'text' ? outputs.join('\n') : (outputs[0] ?? '');

export interface Told {
  value: string;
  chat?: NodeChat;
  /** The library session of a chat. */
  sid?: string;
  at: number;
  /** With a new mark, nothing that was made for the node before counts any more. */
  since?: WorkflowNode['since'];
}

/** A node as it was when its result was asked for. */
export type Then = Pick<WorkflowNode, 'id' | 'since'>;

/** Now, but later than what the node holds: that may come from a machine whose clock is ahead. */
export const stampFor = ({ told = 0 }: Pick<WorkflowNode, 'told'>) => Math.max(Date.now(), told + 1);

/** The nodes once one of them holds the result; nothing when it refuses it. */
export function nodesWith<Node extends WorkflowNode>(
  nodes: readonly Node[],
  { id, since }: Then,
  { at, chat, sid, since: mark = since }: Told,
): Node[] | undefined {
  const takes = (node: Node) =>
    node.id === id && [since, mark].includes(node.since) && (node.told ?? 0) <= at;
  if (!nodes.some(takes)) return undefined;
  return nodes.map((node) => (takes(node) ? { ...node, since: mark, told: at, ...(chat && { sid }) } : node));
}

export const resultsWith = (
  { outputs, chats, states }: Pick<Workflow, 'outputs' | 'chats' | 'states'>,
  { id }: Then,
  { value, chat }: Told,
) => ({
  outputs: { ...outputs, [id]: value },
  chats: { ...chats, ...(chat && { [id]: chat }) },
  states: { ...states, [id]: 'done' as const },
});

/**
 * For what reads, changes and saves a workflow: two windows may do so at once. Done twice, it is the same, so that it is
 * tried again when an answer was lost.
 */
export const changeWorkflow = <Result>(workflowId: string, task: () => Promise<Result>): Promise<Result> =>
  inTurn(`qd_kept_${workflowId}`, () =>
    task().catch((error) => {
      if (isFinal(error)) throw error;
      return task();
    }),
  );

/** The workflow with it; nothing when it takes none. One that is built in keeps nothing. */
async function tellWorkflow(workflowId: string, node: Then, told: Told): Promise<Workflow | undefined> {
  const saved = await studioApi.getWorkflow(workflowId);
  const nodes = !saved.builtin && nodesWith(saved.graph.nodes, node, told);
  if (!nodes) return undefined;
  const { name, description, emoji, graph } = saved;
  const draft = { name, description, emoji, graph: { ...graph, nodes }, ...resultsWith(saved, node, told) };
  await studioApi.upsertWorkflow(draft, workflowId);
  return { ...saved, ...draft };
}

/** The round with it, and what gives the node its stamp there; nothing when the round is gone. */
async function tellRound(runId: string, node: Then, told: Told) {
  const { id } = node;
  const run = await readRun(runId);
  if (!run) return undefined;
  const nodes = nodesWith(run.graph.nodes, node, told);
  const stamp = async () => nodes && applyRunReply(runId, studioApi.replaceRunGraph(runId, nodes));
  if (!nodes && run.graph.nodes.some((one) => one.id === id)) return { run, stamp };
  if (told.chat) await saveNodeChat(runId, id, told.chat);
  const change = studioApi.updateRunOutputs(runId, { [id]: told.value }, null);
  return { run: await applyRunReply(runId, change), stamp };
}

/** Whoever was signed out can come back. */
function unlessRefused(error: unknown): undefined {
  if (!isFinal(error) || statusOf(error) === 401) throw error;
}

export interface Home {
  /** Nothing when it has not taken the result. */
  workflow?: Workflow | undefined;
  /** Nothing when it is gone. */
  round?: RunMirror | undefined;
}

/**
 * Tells the round and the saved workflow; the node's stamp in the round goes last, as other windows follow that. Throws
 * when one of them can't be reached, and may then be called again.
 */
export const tell = (place: { wf: string; run: string }, node: Then, told: Told): Promise<Home> =>
  changeWorkflow(place.wf, async () => {
    const [round, workflow] = await Promise.all([
      tellRound(place.run, node, told).catch(unlessRefused),
      tellWorkflow(place.wf, node, told).catch(unlessRefused),
    ]);
    await round?.stamp().catch(unlessRefused);
    return { workflow, round: round?.run };
  });
