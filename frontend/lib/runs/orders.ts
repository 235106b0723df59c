/**
 * Jobs whose result has not been told yet, in the browser's storage. Each is written down before the service answers:
 * when its page goes, the next one brings the result home.
 *
 *   ordered ─▶ under way ─▶ done ─▶ told, then forgotten
 *      └───────────┴─▶ refused or failed: forgotten
 */
import {
  FailedJob,
  type GenerationJob,
  isFinal,
  isUnanswered,
  newIdempotencyKey,
  type StartJob,
  statusOf,
  studioApi,
  type WorkflowNode,
} from '../api/index.ts';
import { readStored, readStoredRecord } from '../base/storage.ts';
import { owner, storeFirst } from './mirrors.ts';

export interface Order extends StartJob {
  idempotency_key: string;
  owner: string;
  at: number;
  /** Unknown until the service has answered. */
  job_id?: string;
  made?: MadeFor;
}

/** The node of a workflow that a job is for, as it was then. */
export interface MadeFor extends Pick<WorkflowNode, 'id' | 'type' | 'since'> {
  run: string;
  /** Made in the node's window, where the user has yet to choose it. */
  isTrial: boolean;
}

const PREFIX = 'qd_order_';
/** A job that the service may never have heard of is not begun long after it was asked for. */
const UNANSWERED_MS = 60_000;
const LONGEST_MS = 7 * 24 * 60 * 60 * 1000;

const keyOf = ({ idempotency_key }: Order) => PREFIX + idempotency_key;

const isFile = (value: unknown) => typeof value === 'string' && value.startsWith('data:');

/** Files of the user's own would fill the storage, and are of no use once the service has them. */
const write = (order: Order) =>
  storeFirst(
    keyOf(order),
    JSON.stringify(order, (_, value) => (isFile(value) ? undefined : value)),
  );

/** Of two orders for one node the later counts, whichever ends first. */
const replaces =
  ({ workflow_id }: StartJob, made: MadeFor | undefined) =>
  (older: Order) =>
    made?.isTrial === false && older.workflow_id === workflow_id && older.made?.id === made.id;

export function placeOrder<Made extends MadeFor | undefined>(job: StartJob, made: Made) {
  for (const older of openOrders().filter(replaces(job, made))) forgetOrder(older);
  const order = { ...job, idempotency_key: newIdempotencyKey(), owner: owner(), at: Date.now(), made };
  const canBeRepeated = !Object.values(job.params).flat().some(isFile);
  if (canBeRepeated) write(order);
  return order;
}

export function forgetOrder(order: Order): void {
  try {
    localStorage.removeItem(keyOf(order));
  } catch {
    // Nothing was written either.
  }
}

export const isOpen = (order: Order) => readStored(keyOf(order)) !== '';

/** What this user has ordered, oldest first. */
export function openOrders(): Order[] {
  let keys: string[] = [];
  try {
    keys = Object.keys(localStorage).filter((key) => key.startsWith(PREFIX));
  } catch {
    // This browser has no storage at all.
  }
  const orders = keys.map((key) => readStoredRecord(key) as unknown as Order);
  const isOver = ({ at, job_id }: Order) => Date.now() - at > (job_id ? LONGEST_MS : UNANSWERED_MS);
  for (const order of orders.filter(isOver)) forgetOrder(order);
  return orders.filter((order) => order.owner === owner() && !isOver(order)).sort((a, b) => a.at - b.at);
}

/** Its key lets the service know a repeated order: it is one job, and paid for once. */
const start = (order: Order) =>
  studioApi.startGenerationJob(order).catch((error) => {
    if (!isUnanswered(error)) throw error;
    return studioApi.startGenerationJob(order).catch((again) => {
      // A gateway that is closed by now doesn't know either whether the first one has begun the job.
      throw isFinal(again) ? again : error;
    });
  });

/** Gives the job's result. Any number of pages may follow the same order. */
export async function carryOut(order: Order, onProgress?: (state: string) => void) {
  let job: GenerationJob;
  try {
    job = await (order.job_id ? studioApi.getGenerationJob(order.job_id) : start(order));
  } catch (error) {
    // Whoever is told that it failed, or that nobody knows, may order anew: this one must then not come on top.
    if (!order.job_id || statusOf(error) === 404) forgetOrder(order);
    throw error;
  }
  if (!order.job_id) write({ ...order, job_id: job.job_id });
  return studioApi.finishGenerationJob(job, onProgress).catch((error) => {
    if (error instanceof FailedJob) forgetOrder(order);
    throw error;
  });
}
