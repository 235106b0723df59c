/** Following an order to its end, which is the same for whoever does it: the Canvas, a tool, the Studio around them. */
import {
  FailedJob,
  type GenerationJob,
  type GenerationResult,
  isFinal,
  isRefusal,
  isUnanswered,
  NoAnswer,
  reasonOf,
  statusOf,
  studioApi,
} from '../api/index.ts';
import { wait } from '../api/request.ts';
import { takeTurn } from '../base/turns.ts';
import { isPutAway } from '../host/sending.ts';
import {
  changeOrder,
  forgetOrder,
  isOpen,
  isOurs,
  isUnderWay,
  keepOrder,
  newest,
  type Order,
} from './orders.ts';
import { runFolder } from './run-store.ts';
import { type Home, resultOf, type Told, tell } from './told.ts';

/** Its key lets the service know a repeated order: it is one job, and paid for once. */
const start = (order: Order, isRepeated = false): Promise<GenerationJob> =>
  studioApi.startGenerationJob(order).catch((error) => {
    if (isUnanswered(error) && !isRepeated && isOurs(order)) return start(order, true);
    // A gateway that is closed by now doesn't know whether an earlier try has begun the job.
    const isInDoubt = (isRepeated || order.isSent) && isRefusal(error) && !isFinal(error);
    throw isInDoubt ? new NoAnswer() : error;
  });

/** A job goes on, and is paid for, though its state can't be read for a while: whoever follows it asks again. */
const stateOf = (job_id: string): Promise<GenerationJob> =>
  studioApi.getGenerationJob(job_id).catch((error) => {
    if (isFinal(error)) throw error;
    return { job_id, state: 'running' };
  });

/** The job, if any page has begun it by now, else what `begin` gives. */
async function jobOf(order: Order, begin: () => Promise<GenerationJob>): Promise<GenerationJob> {
  const now = newest(order);
  if (now.failure) throw new FailedJob(now.failure);
  if (!isUnderWay(now) || !isOurs(now)) throw new NoAnswer();
  return now.job_id ? stateOf(now.job_id) : begin();
}

/** Other windows read what is stored some milliseconds later. */
const STORING_MS = 100;

/** Of all pages, one at a time sends an order: the next finds its job, or why there is none. */
async function startInTurn(order: Order): Promise<GenerationJob> {
  const turn = takeTurn(order.idempotency_key);
  if (order.isSent) await turn; // the page that has placed it is always the first
  try {
    return await jobOf(order, () => start(order));
  } finally {
    setTimeout(async () => (await turn)(), STORING_MS);
  }
}

async function carryOut(order: Order, onProgress?: (state: string) => void): Promise<GenerationResult> {
  const { job_id, at } = newest(order);
  const job = await jobOf(order, () => startInTurn(order));
  // Another page may have given it up meanwhile.
  if (!job_id) keepOrder({ ...newest(order), job_id: job.job_id, isSeen: false });
  // One that has failed already is as good as refused.
  if (job.state !== 'failed') onProgress?.(job.state);
  return studioApi.finishGenerationJob(job, onProgress, job_id ? Date.now() - at : 0);
}

/** After this, then after twice as long, and so on, a page tries again to tell a node what it couldn't. */
const FIRST_PAUSE_MS = 2000;

/** Whether the job will never have a result, or nobody knows of one: whoever is told so may order anew. */
const isLost = (order: Order, error: unknown) =>
  error instanceof FailedJob || !newest(order).job_id || statusOf(error) === 404;

/** What no page has shown to its user is kept for whoever comes back to it. */
function settle(order: Order, error: unknown, isShown: boolean): void {
  if (!isOurs(order) || !isLost(order, error)) return;
  if (!isUnanswered(error)) changeOrder(order, { failure: reasonOf(error) });
  if (!isShown) return;
  const onSeen = () => changeOrder(order, { isSeen: true });
  if (isPutAway()) addEventListener('focus', onSeen, { once: true });
  else onSeen();
}

/** The library shows what a round has made in the folder of its workflow. False when it could not be moved there. */
async function fileUnder(runId: string, session: string): Promise<boolean> {
  const folder = await runFolder(runId);
  if (folder === undefined) return true;
  const move = () => studioApi.moveSessionToFolder(session, folder);
  return move()
    .catch(move)
    .then(
      () => true,
      () => false,
    );
}

interface Brought {
  result: GenerationResult;
  /** What the node is told. A trial yields to whatever is chosen, and only an empty card shows it. */
  told?: Told;
  /** Ends when the node was told, and the result filed; with nothing when one of them can't be reached. */
  home?: Promise<(Home & { isFiled: boolean }) | undefined>;
}

/**
 * Waits for an order's result, tells its node, and only then forgets the order. Any number of pages may do so at once:
 * whoever follows an order does it by this. `isShown` says that the user who waits for it would be shown why it failed.
 */
export async function bringHome(
  order: Order,
  onProgress?: (state: string) => void,
  isShown = onProgress !== undefined,
): Promise<Brought> {
  const result = await carryOut(order, onProgress).catch(async (error) => {
    // Just before a page goes, the browser breaks off whatever it waits for: that says nothing of the order.
    if (isUnanswered(error)) await wait(1000);
    settle(order, error, isShown);
    throw error;
  });
  const { made, session_id: sid = '', workflow_id: wf = '', at } = newest(order);
  const value = made && resultOf({ modality: made.type, outputs: result.outputs });
  if (!value) {
    forgetOrder(order);
    return { result };
  }
  const { run, isTrial, chat } = made;
  const answer = { role: 'assistant' as const, content: value };
  const told: Told = { value, at: isTrial ? 0 : at, ...(chat && { chat: [...chat, answer], sid }) };
  const arrive = async () => {
    const [holders, isFiled] = await Promise.all([
      !isTrial && tell({ wf, run }, made, told),
      fileUnder(run, sid),
    ]);
    if (isOurs(order)) forgetOrder(order);
    return { ...holders, isFiled };
  };
  const tryAgain = async (pause: number): Promise<void> => {
    await wait(pause);
    if (isOpen(order) && isOurs(order)) await arrive().catch(() => tryAgain(2 * pause));
  };
  return { result, told, home: arrive().catch(() => void tryAgain(FIRST_PAUSE_MS)) };
}
