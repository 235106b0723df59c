/**
 * The tools' pages in their frames, each marked with the place that leads to it. What a page was asked for outlives the
 * choice of another tool:
 *
 *   shown ── another is chosen ──▶ out of sight ── all is sent ──▶ gone
 *     └─────── the user comes back ──────┘
 */
import { wait } from '../../lib/api/request.ts';
import { sendingIn } from '../../lib/host/sending.ts';
import type { StudioTool } from '../../lib/host/tools.ts';
import { isUnderWay, openOrders } from '../../lib/runs/orders.ts';
import { hasToRun } from '../../lib/runs/steps.ts';
import { sayDialog } from '../../lib/ui/dialogs.ts';
import { mayLeaveTool } from '../../lib/ui/leaving.ts';
import { CREDIT_EVENT, followOrders } from './credits.ts';

const LONGEST_OPENING_MS = 60_000;

export const toolFrames = () => [...document.querySelectorAll<HTMLIFrameElement>('iframe[data-place]')];

/** What has become of all that a page was asked for: for each thing why it could not be sent, else nothing. */
async function outcomesOf(frame: HTMLIFrameElement): Promise<string[]> {
  // One that is to run by itself must have opened before it can say so.
  const { searchParams } = new URL(frame.src);
  const end = Date.now() + LONGEST_OPENING_MS;
  while (hasToRun(searchParams) && Date.now() < end) await wait(100);
  const outcomes = hasToRun(searchParams) ? ['실행을 시작하지 못했어요.'] : [];
  for (let sending = sendingIn([frame]); sending.length > 0; sending = sendingIn([frame]))
    outcomes.push(...(await Promise.all(sending)));
  return outcomes;
}

const leaving = new Set<HTMLIFrameElement>();

async function putAway(frame: HTMLIFrameElement): Promise<void> {
  frame.hidden = true;
  for (const medium of frame.contentDocument?.querySelectorAll<HTMLMediaElement>('audio, video') ?? [])
    medium.pause();
  if (leaving.has(frame)) return;
  leaving.add(frame);
  const outcomes = await outcomesOf(frame);
  leaving.delete(frame);
  if (!frame.hidden) return;
  const failure = outcomes.find(Boolean);
  // What the user has written is still there.
  if (failure) return void sayDialog(`${failure}\n\n돌아가면 그대로 있어요.`, { title: frame.title });
  frame.remove();
  followOrders();
  if (outcomes.length > 0) dispatchEvent(new Event(CREDIT_EVENT));
}

/** Nothing when it isn't a workflow that the place opens. */
function workflowAt(place: string | undefined): string | null {
  const [tool, query] = place?.split('?') ?? [];
  const names = new URLSearchParams(query);
  return tool === 'canvas' && !names.has('node') ? names.get('wf') : null;
}

/** The page that is still there for a place. A second one of a workflow wouldn't know what the first has yet to send. */
function pageAt(place: string): HTMLIFrameElement | undefined {
  const frames = toolFrames();
  const there = frames.filter(({ dataset }) => dataset.place === place);
  const workflow = workflowAt(place);
  const isSending = (frame: HTMLIFrameElement) =>
    workflowAt(frame.dataset.place) === workflow && sendingIn([frame]).length > 0;
  // The page in use may have come to the place by itself.
  return there.find(({ hidden }) => !hidden) ?? there[0] ?? (workflow ? frames.find(isSending) : undefined);
}

/** Shows the page of a place: the one that is still there, unless the user wants a new one. */
export function showFrame(
  room: HTMLElement,
  place: string,
  { label, src }: StudioTool,
  isNew: boolean,
): void {
  const old = isNew ? undefined : pageAt(place);
  const frame = old ?? document.createElement('iframe');
  for (const other of toolFrames()) if (other !== frame && !other.hidden) void putAway(other);
  frame.hidden = false;
  frame.dataset.place = place;
  if (old) return;
  frame.className = 'min-w-0 flex-1 border-0';
  frame.title = label;
  frame.allow = 'fullscreen; microphone; clipboard-read; clipboard-write';
  frame.src = src;
  room.append(frame); // it can never be moved: that would load it anew
}

/** Whether pages out of sight, or the one that is shown, have something that is neither sent nor saved. */
const hasUnsent = () =>
  sendingIn(toolFrames()).length > 0 ||
  openOrders().some((order) => isUnderWay(order) && !order.job_id) ||
  toolFrames().some((frame) => frame.hidden && frame.hasAttribute('data-dirty'));

/** Nothing may be sent as whoever signs in next: what takes longer is given up only when the user says so. */
export async function maySignOut(): Promise<boolean> {
  for (const end = Date.now() + 2000; hasUnsent() && Date.now() < end; ) await wait(100);
  return mayLeaveTool(hasUnsent());
}
