import { EndlessJob, isUnanswered, reasonOf, type StartJob, statusOf } from '../../../lib/api/index.ts';
import type { ChatMessage } from '../../../lib/chat/transcript.ts';
import { tellHost } from '../../../lib/host/messages.ts';
import { tellUnseen, whileSending } from '../../../lib/host/sending.ts';
import { bringHome } from '../../../lib/runs/bring-home.ts';
import { forgetOrder, type Order, openOrders, placeOrder } from '../../../lib/runs/orders.ts';
import type { Params } from '../rules/models.ts';
import { newPart } from '../rules/prompt.ts';
import { boundNode, nodeOfChat } from './binding.ts';
import { change, ensureSession, settle, showError, useWorkspace, whileBusy, workspace } from './workspace.ts';

const NOT_FILED = '결과를 워크플로우 폴더로 옮기지 못했습니다 — 라이브러리 받은함에서 찾을 수 있어요.';

async function follow(order: Order) {
  const { result, home } = await bringHome(order, (jobState) => change({ jobState }));
  // The page stays, so nobody has to wait for that.
  void home?.then((found) => {
    if (found?.isFiled !== false) return;
    showError(NOT_FILED);
    tellUnseen(NOT_FILED);
  });
  return result;
}

/** What was sent, while it waits to be ordered: first comes its price, and in a long chat a summary. */
let unordered: Pick<StartJob, 'model_id' | 'params'> | undefined;
/** The same, written down as failed in case the page goes: the next one then has its words back. */
let left: Order | undefined;

function setUnordered(sent?: typeof unordered): void {
  if (left) forgetOrder(left); // the page has stayed
  left = undefined;
  unordered = sent;
}

// A window that closes tells the pages in its frames nothing later.
addEventListener('beforeunload', () => {
  if (!unordered || left) return;
  const place = { session_id: ensureSession(), tool: workspace().tab };
  // At once with its failure: another window would order it. And for no node: its card would fail.
  left = placeOrder({ ...unordered, ...place, failure: '보내기 전에 창이 닫혔어요.' });
});

/** A job whose result the library keeps under the tab's session. An answer follows the chat. */
export async function runJob(model_id: string, params: Params, chat?: readonly ChatMessage[]) {
  const session_id = ensureSession();
  const { workflow_id = '', made } = boundNode() ?? (chat && (await nodeOfChat(session_id))) ?? {};
  const said = chat?.map(({ role, content }) => ({ role, content }));
  const job = { model_id, params, session_id, workflow_id, tool: workspace().tab };
  setUnordered();
  return follow(placeOrder(job, made && { ...made, ...(said && { chat: said }) }));
}

export const inSession = (session: string, orders: readonly Order[] = openOrders()) =>
  orders.filter(({ session_id }) => session && session_id === session);

/** Waits for what pages that have gone, and other windows, have asked for in a session, but never twice for what doesn't end. */
export const otherJobs = (session: string) =>
  Promise.all(
    inSession(session).map((order) =>
      bringHome(order).catch((error) => error instanceof EndlessJob && forgetOrder(order)),
    ),
  );

/**
 * Follows the jobs of this session that a page before this one has started; tells whether there were any. `open` is from
 * before the session was read: another page may have brought their results home since.
 */
export async function takeUpJobs(
  open: Order[],
  resume: (order: Order, job: ReturnType<typeof follow>) => Promise<void>,
): Promise<boolean> {
  const orders = inSession(workspace().session, open);
  if (orders.length === 0) return false;
  // What the address has brought along is what they were started with.
  change({ prompt: '', chatImages: [] });
  // As one call: what is typed during the first was not sent with the second.
  await duringCall(async () => {
    for (const order of orders) {
      const { params } = order;
      const caption = newPart(String(params.prompt ?? ''), workspace().lastPrompt);
      change({ pending: { caption, params } });
      try {
        await resume(order, follow(order));
      } catch (error) {
        showError(failureText('생성 실패', error));
      }
    }
  });
  return true;
}

/** Keeps the page busy during a call; whatever comes of it, the balance may have changed. */
export function duringCall(call: () => Promise<void>, sent?: typeof unordered): Promise<void> {
  setUnordered(sent);
  ensureSession(); // at once: a reload may follow, and leads there
  settle();
  return whileBusy(() =>
    whileSending(async (end) => {
      // Until the service has answered, only this page knows of a call.
      const unsubscribe = useWorkspace.subscribe(({ jobState }) => jobState && end());
      await call().finally(unsubscribe);
      end(workspace().error);
    }).finally(() => {
      setUnordered();
      change({ jobState: '', pending: undefined });
      tellHost({ type: 'qd:credit' });
    }),
  );
}

export function failureText(what: string, error: unknown): string {
  const status = statusOf(error);
  const text = `${what}${status ? ` (${status})` : ''}: ${reasonOf(error)}`;
  return isUnanswered(error)
    ? `${text} — 이미 만들어졌을 수 있으니, 다시 보내기 전에 라이브러리에서 확인해주세요.`
    : text;
}
