import { isUnanswered, reasonOf, statusOf } from '../../../lib/api/index.ts';
import { tellHost } from '../../../lib/host/messages.ts';
import { carryOut, forgetOrder, type Order, openOrders, placeOrder } from '../../../lib/runs/orders.ts';
import type { Params } from '../rules/models.ts';
import { boundNode, boundWorkflowId } from './binding.ts';
import { change, ensureSession, showError, whileBusy, workspace } from './workspace.ts';

const follow = (order: Order) => carryOut(order, (jobState) => change({ jobState }));

/** A job whose result the library keeps under the tab's session. */
export async function runJob(model_id: string, params: Params) {
  const place = { session_id: ensureSession(), workflow_id: boundWorkflowId() };
  const order = placeOrder({ model_id, params, ...place }, boundNode());
  const result = await follow(order);
  forgetOrder(order);
  return result;
}

/**
 * Follows the jobs of this session that a page before this one has started; tells whether there were any. `after` shows
 * what the library has then.
 */
export async function takeUpJobs(after: () => Promise<void>): Promise<boolean> {
  const { session } = workspace();
  const orders = openOrders().filter(({ session_id }) => session && session_id === session);
  for (const order of orders) {
    const { params } = order;
    change({ pending: { caption: String(params.prompt ?? ''), params } });
    await duringCall(async () => {
      try {
        await follow(order);
        await after();
        forgetOrder(order);
      } catch (error) {
        showError(failureText('생성 실패', error));
      }
    });
  }
  return orders.length > 0;
}

/** Keeps the page busy during a call; whatever comes of it, the balance may have changed. */
export const duringCall = (call: () => Promise<void>) =>
  whileBusy(() =>
    call().finally(() => {
      change({ jobState: '', pending: undefined });
      tellHost({ type: 'qd:credit' });
    }),
  );

export function failureText(what: string, error: unknown): string {
  const status = statusOf(error);
  const text = `${what}${status ? ` (${status})` : ''}: ${reasonOf(error)}`;
  return isUnanswered(error)
    ? `${text} — 이미 만들어졌을 수 있으니, 다시 보내기 전에 라이브러리에서 확인해주세요.`
    : text;
}
