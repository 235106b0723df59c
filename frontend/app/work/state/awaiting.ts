/** Jobs of the open workflow's nodes, whichever page has started them: the cards show them, and get their results. */
import { tellHost } from '../../../lib/host/messages.ts';
import { bringHome } from '../../../lib/runs/bring-home.ts';
import type { Order } from '../../../lib/runs/orders.ts';
import { valueAt } from '../../../lib/runs/references.ts';
import type { Home } from '../../../lib/runs/told.ts';
import { failureOf, without } from '../rules/results.ts';
import { findNode, get, jobKey, set } from './store.ts';
import { takeStored, tellCard } from './telling.ts';

/** What to say when a round has not taken a result whole. */
export function whyRefused(
  { round }: Home,
  id: string,
  why: { tooLarge: string; roundGone: string },
): string {
  if (!round) return why.roundGone;
  return round.truncated?.includes(id) ? why.tooLarge : '';
}

const NOT_IN_ROUND = {
  tooLarge:
    '결과가 너무 커서 실행 기록에 저장하지 못했습니다 — 새로고침하면 사라지고 다음 노드가 이 결과를 참조할 수 없습니다.',
  roundGone: '실행 기록이 사라져 결과를 저장하지 못했습니다(회차 정리·계정 전환) — 다시 실행해주세요.',
};

type NodeOrder = Order & Required<Pick<Order, 'made'>>;

interface Waiting {
  /** Told once the service has the job. */
  onBegun?: () => void;
  /** Another window has ordered it, where its user may be. */
  isElsewhere?: boolean;
}

/** Whether a result has come. */
export async function awaitOrder(
  order: NodeOrder,
  { onBegun, isElsewhere = false }: Waiting = {},
): Promise<boolean> {
  const { made, workflow_id } = order;
  const { id, since, isTrial } = made;
  const key = jobKey(made);
  const show = (state: string) => set(({ jobStates }) => ({ jobStates: { ...jobStates, [key]: state } }));
  const onProgress = (state: string) => {
    onBegun?.();
    show(state);
  };
  show('');
  /** Another workflow may be open by now, or a copy of this one. */
  const isShown = () => [get().workflow?.id, get().copyOf].includes(workflow_id);
  try {
    const { told, home: telling } = await bringHome(order, onProgress, !isElsewhere);
    if (!isShown()) return false;
    if (!told) {
      set({ error: '결과가 비어 있습니다.' });
      return false;
    }
    const isOpen = !valueAt(get().outputs, id) || findNode(id)?.told === told.at;
    if (!isTrial || isOpen) tellCard(made, told);
    const home = await telling;
    if (!home || !isShown()) return true;
    if (home.workflow) takeStored(home.workflow);
    const error = isTrial ? '' : whyRefused(home, id, NOT_IN_ROUND);
    if (error) set({ error });
    else if (!home.isFiled) set({ info: '결과는 라이브러리 받은함에 저장됐습니다(폴더 이동 실패).' });
    return true;
  } catch (error) {
    const [state, words] = failureOf(error);
    const node = findNode(id);
    if (isShown() && node?.since === since && (node?.told ?? 0) < order.at)
      set(({ states }) => ({ states: { ...states, [id]: state }, error: words, dirty: true }));
    return false;
  } finally {
    set(({ jobStates }) => ({ jobStates: without(jobStates, [key]) }));
    tellHost({ type: 'qd:credit' });
  }
}

/** Takes up what other pages have left under way, or have just begun. */
export function awaitOrders(orders: readonly Order[], waiting?: Waiting): void {
  for (const { made, ...order } of orders)
    if (made && order.workflow_id === get().workflow?.id && !(jobKey(made) in get().jobStates))
      void awaitOrder({ ...order, made }, waiting);
}
