/**
 * The results in a saved workflow: the last that each node was told. Whoever tells a round of a result tells it here
 * too, so that the workflow opens with it wherever it is opened.
 */
import { isFinal, type NodeChat, studioApi, type Workflow, type WorkflowNode } from '../api/index.ts';

export interface Told {
  value: string;
  chat?: NodeChat;
  /** The library session of a chat. */
  sid?: string;
}

/**
 * For what is read, changed and saved in its place: two windows may do so at once. Done twice, it is the same, so that an
 * answer that was lost is no reason to worry the user.
 */
export function inTurn<Result>(workflowId: string, task: () => Promise<Result>): Promise<Result> {
  const attempt = () =>
    task().catch((error) => {
      if (isFinal(error)) throw error;
      return task();
    });
  // Without an encrypted line a browser offers no locks.
  return navigator.locks ? navigator.locks.request(`qd_kept_${workflowId}`, attempt) : attempt();
}

/**
 * The workflow with it. Nothing when it takes none: it was never saved, is built in or gone, or its node has been changed
 * since. With `newMark`, nothing that was made for the node before counts any more.
 */
export async function keepResult(
  workflow: Pick<Workflow, 'id' | 'builtin'>,
  { id, since }: Pick<WorkflowNode, 'id' | 'since'>,
  { value, chat, sid }: Told,
  newMark = since,
): Promise<Workflow | undefined> {
  if (!workflow.id || workflow.builtin) return undefined;
  return inTurn(workflow.id, async () => {
    const saved = await studioApi.getWorkflow(workflow.id);
    const { name, description, emoji, graph } = saved;
    const isTheirs = (node: WorkflowNode) => node.id === id && [since, newMark].includes(node.since);
    if (!graph.nodes.some(isTheirs)) return undefined;
    const nodes = graph.nodes.map((node) =>
      isTheirs(node) ? { ...node, since: newMark, ...(chat && { sid }) } : node,
    );
    const kept = {
      ...{ name, description, emoji },
      graph: { ...graph, nodes },
      outputs: { ...saved.outputs, [id]: value },
      chats: { ...saved.chats, ...(chat && { [id]: chat }) },
      states: { ...saved.states, [id]: 'done' as const },
    };
    await studioApi.upsertWorkflow(kept, workflow.id);
    return { ...saved, ...kept };
  }).catch((error) => {
    if (!isFinal(error)) throw error;
    return undefined;
  });
}
