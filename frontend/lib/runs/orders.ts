/**
 * Jobs whose result has not come home yet, in the browser's storage. Each is written down before the service answers:
 * when its page goes, the next one brings the result home, and so does the Studio's own.
 *
 *   ordered ─▶ under way ─▶ done ─▶ its node is told ─▶ forgotten
 *      └───────────┴─▶ failed ─▶ the user is told ─────────┘
 */
import { hasNewOwner, owner } from '../account/owner.ts';
import { type NodeChat, newIdempotencyKey, type StartJob, type WorkflowNode } from '../api/index.ts';
import { readStored, readStoredRecord } from '../base/storage.ts';
import { parseRecord } from '../base/text.ts';
import { storeFirst } from './mirrors.ts';
import { stampFor } from './told.ts';

export interface Order extends StartJob {
  idempotency_key: string;
  owner: string;
  at: number;
  /** The one that lists its session. */
  tool?: string;
  /** Unknown until the service has answered. */
  job_id?: string;
  /** Why it failed. */
  failure?: string;
  /** Its user knows that it has failed. It stays for a while, as pages that had read of it would begin it after all. */
  isSeen?: boolean;
  /** Set for whoever reads it: the page that has placed it sends it at once, and nobody else knows the answer. */
  isSent?: boolean;
  made?: MadeFor;
}

/** The node of a workflow that a job is for, as it was then. */
export interface MadeFor extends Pick<WorkflowNode, 'id' | 'type' | 'since' | 'told'> {
  run: string;
  /** Made in the node's window, where the user has yet to choose it. */
  isTrial: boolean;
  /** What the answer of a text node follows. */
  chat?: NodeChat;
}

const PREFIX = 'qd_order_';
const BEGINS_WITHIN_MS = 60_000;
const LONGEST_MS = 7 * 24 * 60 * 60 * 1000;

const keyOf = ({ idempotency_key }: Order) => PREFIX + idempotency_key;

const isFile = (value: unknown) => typeof value === 'string' && value.startsWith('data:');

/** Files of the user's own would fill the storage, and are of no use once the service has them. */
export const keepOrder = (order: Order) =>
  storeFirst(
    keyOf(order),
    JSON.stringify(order, (_, value) => (isFile(value) ? undefined : value)),
  );

export function placeOrder(job: StartJob & Pick<Order, 'tool' | 'failure'>, made?: MadeFor): Order {
  const at = stampFor(made ?? {});
  const order = { ...job, idempotency_key: newIdempotencyKey(), owner: owner(), at, ...(made && { made }) };
  // Whoever has signed in since would go on with it.
  const canBeRepeated = !hasNewOwner() && !Object.values(job.params).flat().some(isFile);
  if (canBeRepeated) keepOrder({ ...order, isSent: true });
  return order;
}

export function forgetOrder(order: Order): void {
  try {
    localStorage.removeItem(keyOf(order));
  } catch {
    // Nothing was written either.
  }
}

/** Whether no page has brought it home. */
export const isOpen = (order: Order) => readStored(keyOf(order)) !== '';

/** Another page may have changed it meanwhile, or brought it home. */
export const newest = (order: Order): Order => ({ ...order, ...readStoredRecord(keyOf(order)) });

export function changeOrder(order: Order, changes: Partial<Order>): void {
  if (isOpen(order)) keepOrder({ ...newest(order), ...changes });
}

/** What this user has ordered, oldest first. */
export function openOrders(): Order[] {
  let keys: string[] = [];
  try {
    keys = Object.keys(localStorage).filter((key) => key.startsWith(PREFIX));
  } catch {
    // This browser has no storage at all.
  }
  const orders = keys.map((key) => readStoredRecord(key) as unknown as Order);
  const isOver = ({ at, isSeen }: Order) => Date.now() - at > (isSeen ? BEGINS_WITHIN_MS : LONGEST_MS);
  for (const order of orders.filter(isOver)) forgetOrder(order);
  return orders
    .filter((order) => isOurs(order) && !order.isSeen && !isOver(order))
    .sort((a, b) => a.at - b.at);
}

/** The order that another page has just written down, if it was one. */
export const orderIn = ({ key }: StorageEvent) => openOrders().find((order) => keyOf(order) === key);

const wasUnderWay = (stored: string | null) => isUnderWay((parseRecord(stored) ?? {}) as unknown as Order);

/** Whether another page or window has placed one, or is done with it. */
export const hasOtherOrders = ({ key, oldValue, newValue }: StorageEvent): boolean =>
  key?.startsWith(PREFIX) === true && wasUnderWay(oldValue) !== wasUnderWay(newValue);

/** A job that the service may never have heard of is not begun long after it was asked for. */
export const isUnderWay = ({ at, job_id, failure, isSeen }: Order) =>
  !failure && !isSeen && (job_id !== undefined || Date.now() - at < BEGINS_WITHIN_MS);

/** Whoever signs in next on this machine neither pays for it nor sees it. */
export const isOurs = (order: Order) => order.owner === owner();
