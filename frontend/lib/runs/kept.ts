/**
 * The results in a saved workflow: the last that each node was told. Whoever tells a round of a result tells it here
 * too, so that the workflow opens with it wherever it is opened.
 */
import { isRefusal, type NodeChat, studioApi, type Workflow, type WorkflowNode } from '../api/index.ts';

interface Made {
  value?: string;
  chat?: NodeChat;
  /** The library session of a chat. */
  sid?: string;
}

/** Two windows may finish at once. Without an encrypted line a browser offers no locks. */
export const inTurn = <Result>(id: string, task: () => Promise<Result>): Promise<Result> =>
  navigator.locks ? navigator.locks.request(`qd_kept_${id}`, task) : task();

/** The workflow with it. Nothing when it takes none: it is built in or gone, or its node has been changed since. */
export const keepResult = (
  workflowId: string,
  { id, since }: Pick<WorkflowNode, 'id' | 'since'>,
  made: Made,
) =>
  inTurn(workflowId, async (): Promise<Workflow | undefined> => {
    const saved = await studioApi.getWorkflow(workflowId);
    const { name, description, emoji, graph } = saved;
    if (saved.builtin || !graph.nodes.some((node) => node.id === id && node.since === since))
      return undefined;
    const { value, chat, sid } = made;
    const kept = {
      ...{ name, description, emoji },
      graph: sid
        ? { ...graph, nodes: graph.nodes.map((node) => (node.id === id ? { ...node, sid } : node)) }
        : graph,
      outputs: { ...saved.outputs, ...(value && { [id]: value }) },
      chats: { ...saved.chats, ...(chat && { [id]: chat }) },
      states: { ...saved.states, ...(value && { [id]: 'done' as const }) },
    };
    await studioApi.upsertWorkflow(kept, workflowId);
    return { ...saved, ...kept };
  }).catch((error) => {
    if (!isRefusal(error)) throw error;
    return undefined;
  });
