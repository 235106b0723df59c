/** Jobs of the open workflow that another page has started: their results come onto the cards as if it had stayed. */
import { studioApi } from '../../../lib/api/index.ts';
import { tellHost } from '../../../lib/host/messages.ts';
import { saveNodeChat } from '../../../lib/runs/chats.ts';
import { keepResult } from '../../../lib/runs/kept.ts';
import { isSameIn } from '../../../lib/runs/marks.ts';
import {
  carryOut,
  forgetOrder,
  isOpen,
  type MadeFor,
  type Order,
  openOrders,
} from '../../../lib/runs/orders.ts';
import { valueAt } from '../../../lib/runs/references.ts';
import { fetchRun, setRunOutput } from '../../../lib/runs/run-store.ts';
import { failureOf, resultOf, transcriptToChat, without } from '../rules/results.ts';
import { noteValues, showsEarlierRound } from './round.ts';
import { takeStored } from './saving.ts';
import { findNode, get, set } from './store.ts';

/** The node, if it is still as it was when the job began. */
const nodeFor = (workflowId: string, { id, since }: MadeFor) => {
  const node = get().workflow?.id === workflowId ? findNode(id) : undefined;
  return node?.since === since ? node : undefined;
};

async function bringHome(order: Order, made: MadeFor, outputs: string[]): Promise<void> {
  const { workflow_id = '', session_id = '', params } = order;
  const node = nodeFor(workflow_id, made);
  if (!node) return;
  const item = { modality: node.type, outputs, prompt: String(params.prompt ?? '') };
  const value = resultOf(item);
  const { id, run: runId, isTrial } = made;
  if (!value || (isTrial && valueAt(get().outputs, id))) return;
  const chat = node.type === 'text' ? transcriptToChat(item) : undefined;
  const run = await fetchRun(runId);
  if (run && isSameIn(run, made)) {
    await setRunOutput(runId, id, value);
    if (chat) await saveNodeChat(runId, id, chat);
  }
  const stored = await keepResult(workflow_id, made, { value, chat, sid: chat && session_id });
  if (await showsEarlierRound()) return;
  set(({ outputs, chats, states }) => ({
    outputs: { ...outputs, [id]: value },
    chats: chat ? { ...chats, [id]: chat } : chats,
    states: { ...states, [id]: 'done' },
  }));
  if (stored) takeStored(stored);
  if (get().roundId !== runId) noteValues({ [id]: value });
}

async function awaitOrder(order: Order, made: MadeFor): Promise<void> {
  const { workflow_id = '' } = order;
  const show = (state: string) => set(({ awaited }) => ({ awaited: { ...awaited, [made.id]: state } }));
  // The cards may show another round by then.
  const follow = (state: string) => made.id in get().awaited && nodeFor(workflow_id, made) && show(state);
  if (nodeFor(workflow_id, made)) show('running');
  try {
    const { outputs } = await carryOut(order, follow);
    const { workflow } = get();
    if (workflow?.id !== workflow_id) return;
    // Else another page has told it meanwhile, or ordered anew.
    if (isOpen(order) || workflow.builtin) await bringHome(order, made, outputs);
    else takeStored(await studioApi.getWorkflow(workflow_id));
    forgetOrder(order);
  } catch (error) {
    const [state, words] = failureOf(error);
    if (nodeFor(workflow_id, made))
      set(({ states }) => ({ states: { ...states, [made.id]: state }, error: words }));
  } finally {
    set(({ awaited }) => ({ awaited: without(awaited, [made.id]) }));
    tellHost({ type: 'qd:credit' });
  }
}

export function awaitOrders(workflowId: string): void {
  for (const order of openOrders())
    if (order.workflow_id === workflowId && order.made) void awaitOrder(order, order.made);
}
