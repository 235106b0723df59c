/** Jobs of the open workflow's nodes, whichever page has started them: the cards show them, and get their results. */
import { studioApi } from '../../../lib/api/index.ts';
import { tellHost } from '../../../lib/host/messages.ts';
import { nameStepSession } from '../../../lib/library/titles.ts';
import { carryOut, forgetOrder, isOpen, type Order, openOrders } from '../../../lib/runs/orders.ts';
import { valueAt } from '../../../lib/runs/references.ts';
import { runFolder } from '../../../lib/runs/run-store.ts';
import { failureOf, resultOf, transcriptToChat, withEarlierTurns, without } from '../rules/results.ts';
import { takeStored } from './saving.ts';
import { fillCards, findNode, get, jobKey, set } from './store.ts';
import { tellNode } from './telling.ts';

type NodeOrder = Order & Required<Pick<Order, 'made'>>;

async function fileSession(session: string, roundId: string): Promise<void> {
  const folder = await runFolder(roundId);
  if (folder === undefined) return;
  await studioApi
    .moveSessionToFolder(session, folder)
    .catch(() => set({ info: '결과는 라이브러리 받은함에 저장됐습니다(폴더 이동 실패).' }));
}

/** Whether there was a result. */
async function receive(order: NodeOrder, outputs: string[]): Promise<boolean> {
  const { session_id = '', params, made } = order;
  const { id, type, run, isTrial } = made;
  const item = { modality: type, outputs, prompt: String(params.prompt ?? '') };
  const value = resultOf(item);
  if (!value || isTrial) {
    forgetOrder(order);
    if (!value) set({ error: '결과가 비어 있습니다.' });
    else if (!valueAt(get().outputs, id)) fillCards({ [id]: value });
    return value !== '';
  }
  const chat = type === 'text' ? withEarlierTurns(get().chats[id], transcriptToChat(item)) : undefined;
  const isKept = await tellNode(made, { value, ...(chat && { chat, sid: session_id }) }, run, {
    tooLarge:
      '결과가 너무 커서 실행 기록에 저장하지 못했습니다 — 새로고침하면 사라지고 다음 노드가 이 결과를 참조할 수 없습니다.',
    roundGone: '실행 기록이 사라져 결과를 저장하지 못했습니다(회차 정리·계정 전환) — 다시 실행해주세요.',
  });
  // What could not be kept is brought home by the next page.
  if (isKept) forgetOrder(order);
  nameStepSession(session_id, get().workflow?.name ?? '', id);
  void fileSession(session_id, run);
  return true;
}

/** Whether a result has come. */
export async function awaitOrder(order: NodeOrder, isFromBefore = false): Promise<boolean> {
  const key = jobKey(order.made);
  const show = (state: string) => set(({ jobStates }) => ({ jobStates: { ...jobStates, [key]: state } }));
  show('');
  try {
    const { outputs } = await carryOut(order, show);
    const { workflow } = get();
    if (!workflow || workflow.id !== order.workflow_id) return false;
    const isTold = isFromBefore && !isOpen(order) && !workflow.builtin;
    if (!isTold) return await receive(order, outputs);
    // Another page has told the node meanwhile, or ordered anew.
    takeStored(await studioApi.getWorkflow(workflow.id));
    return true;
  } catch (error) {
    const [state, words] = failureOf(error);
    const { id, since } = order.made;
    if (findNode(id)?.since === since)
      set(({ states }) => ({ states: { ...states, [id]: state }, error: words, dirty: true }));
    return false;
  } finally {
    set(({ jobStates }) => ({ jobStates: without(jobStates, [key]) }));
    tellHost({ type: 'qd:credit' });
  }
}

/** Takes up what pages before this one have left under way. */
export function awaitOrders(): void {
  const { workflow } = get();
  for (const order of openOrders())
    if (order.workflow_id === workflow?.id && order.made)
      void awaitOrder({ ...order, made: order.made }, true);
}
