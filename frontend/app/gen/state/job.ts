import { isUnanswered, reasonOf, statusOf } from '../../../lib/api/index.ts';
import { LEAVE_EVENT } from '../../../lib/host/editor.ts';
import { tellHost } from '../../../lib/host/messages.ts';
import {
  carryOut,
  forgetOrder,
  isOpen,
  type Order,
  openOrders,
  placeOrder,
} from '../../../lib/runs/orders.ts';
import type { Params } from '../rules/models.ts';
import { newPart } from '../rules/prompt.ts';
import { boundNode, boundWorkflowId } from './binding.ts';
import { change, ensureSession, showError, whileBusy, workspace } from './workspace.ts';

/** Until its order is written down, only this page knows of a call: the Studio waits before it takes the page away. */
let ordering = Promise.withResolvers<void>();
ordering.resolve();
addEventListener(LEAVE_EVENT, ({ detail }: CustomEventInit<Promise<unknown>[]>) =>
  detail?.push(ordering.promise),
);

function follow(order: Order) {
  if (isOpen(order)) ordering.resolve();
  return carryOut(order, (jobState) => {
    ordering.resolve();
    change({ jobState });
  });
}

/** A job whose result the library keeps under the tab's session. */
export async function runJob(model_id: string, params: Params) {
  const place = { session_id: ensureSession(), workflow_id: boundWorkflowId() };
  const order = placeOrder({ model_id, params, ...place }, boundNode());
  const result = await follow(order);
  forgetOrder(order);
  return result;
}

const openInSession = (session: string) =>
  openOrders().filter(({ session_id }) => session && session_id === session);

/** Waits for what pages that have gone, and other windows, have asked for in a session. */
export const otherJobs = (session: string) =>
  Promise.allSettled(openInSession(session).map((order) => carryOut(order)));

/** Follows the jobs of this session that a page before this one has started; tells whether there were any. */
export async function takeUpJobs(
  resume: (order: Order, job: ReturnType<typeof follow>) => Promise<void>,
): Promise<boolean> {
  const orders = openInSession(workspace().session);
  // What the address has brought along is what they were started with.
  if (orders.length > 0) change({ prompt: '', chatImages: [] });
  for (const order of orders) {
    const { params } = order;
    const caption = newPart(String(params.prompt ?? ''), workspace().lastPrompt);
    change({ pending: { caption, params } });
    await duringCall(async () => {
      try {
        await resume(order, follow(order));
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
  whileBusy(() => {
    ordering = Promise.withResolvers();
    return call().finally(() => {
      ordering.resolve();
      change({ jobState: '', pending: undefined });
      tellHost({ type: 'qd:credit' });
    });
  });

export function failureText(what: string, error: unknown): string {
  const status = statusOf(error);
  const text = `${what}${status ? ` (${status})` : ''}: ${reasonOf(error)}`;
  return isUnanswered(error)
    ? `${text} — 이미 만들어졌을 수 있으니, 다시 보내기 전에 라이브러리에서 확인해주세요.`
    : text;
}
