/**
 * The tools' pages in their frames, as the tabs of a browser: one is shown, and those before it stay as they were left.
 * Each is marked with the place that leads to it.
 */
import { wait } from '../../lib/api/request.ts';
import type { StudioTool } from '../../lib/host/tools.ts';
import { isUnderWay, openOrders } from '../../lib/runs/orders.ts';
import { confirmDialog } from '../../lib/ui/dialogs.ts';
import { isEditorBusy, restEditor } from '../../lib/ui/leaving.ts';
import { followOrders } from './credits.ts';

/** Of more, the longest unseen go. */
const MOST_UNSEEN = 8;
/** These only show what the service has, and would show it as it was. */
const NEVER_KEPT = ['library', 'market'];

/** The one that is shown comes first, then the one before it, and so on. */
export const toolFrames = () =>
  [...document.querySelectorAll<HTMLIFrameElement>('iframe[data-place]')].sort(
    (a, b) => Number(b.dataset.seen) - Number(a.dataset.seen),
  );

const placeOf = ({ dataset }: HTMLIFrameElement) => dataset.place ?? '';
export const toolOf = (frame: HTMLIFrameElement) => placeOf(frame).replace(/\?.*/, '');

/** The session or the workflow that a place is for; empty when it is for a new one. */
function workAt(place: string): string {
  const [tool, query] = place.split('?');
  const names = new URLSearchParams(query);
  return (tool === 'canvas' ? !names.has('node') && names.get('wf') : names.get('rsid')) || '';
}

/** One that asks something doesn't go on by itself. */
const isSending = ({ contentDocument: page }: HTMLIFrameElement) =>
  Boolean(page?.querySelector(':root[data-sending]:not(:has(.dlg))'));

/** Whether something would be lost with a page, or looked for in vain: no list has a session before its first result. */
const isNeeded = (frame: HTMLIFrameElement) =>
  frame.hasAttribute('data-dirty') ||
  isSending(frame) ||
  openOrders().some((order) => isUnderWay(order) && order.session_id === workAt(placeOf(frame)));

function pageAt(place: string, isNew: boolean): HTMLIFrameElement | undefined {
  const frames = toolFrames();
  const [tool = '', query] = place.split('?');
  const same = frames.find((frame) => placeOf(frame) === place);
  if (isNew) return same === frames[0] ? undefined : same;
  // A tool without further words is where the user was in it.
  const last = frames.find((frame) => toolOf(frame) === tool);
  if (!query) return last === frames[0] ? (same ?? last) : last;
  if (same) return same;
  const work = workAt(place);
  const other = frames.find((frame) => work && toolOf(frame) === tool && workAt(placeOf(frame)) === work);
  // A second page of a workflow would lack what was changed on the first.
  const isWanted = new URLSearchParams(query).size === 1 || (other && tool === 'canvas' && isNeeded(other));
  if (isWanted) return other;
  if (other && !isNeeded(other)) other.remove();
  return undefined;
}

async function makeRoom(): Promise<void> {
  const isEditing = await isEditorBusy();
  const frames = toolFrames();
  const editor = frames.find((frame) => toolOf(frame) === 'edit');
  for (const [index, frame] of frames.entries()) {
    const isEditor = toolOf(frame) === 'edit';
    // Two editors would keep each other from opening a project.
    const isOver =
      index > MOST_UNSEEN || NEVER_KEPT.includes(toolOf(frame)) || (isEditor && frame !== editor);
    if (frame.inert && isOver && !(isEditor ? isEditing : isNeeded(frame))) frame.remove();
  }
  followOrders();
}

function putAway(frame: HTMLIFrameElement): void {
  void restEditor([frame]); // before what is being typed there loses the focus
  frame.inert = true;
  frame.blur(); // it would go on getting the keys
  for (const medium of frame.contentDocument?.querySelectorAll<HTMLMediaElement>('audio, video') ?? [])
    medium.pause();
}

function newFrame({ label, src }: StudioTool): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  // Only what isn't laid out can't take the focus by itself.
  frame.className = 'absolute inset-0 size-full border-0 inert:hidden';
  frame.title = label;
  frame.allow = 'fullscreen; microphone; clipboard-read; clipboard-write';
  frame.src = src;
  return frame;
}

/** Shows the page of a place, and gives the place that it has come to since. */
export function showFrame(room: HTMLElement, place: string, tool: StudioTool, isNew: boolean): string {
  const old = pageAt(place, isNew);
  const [before] = toolFrames();
  if (old && old === before) return placeOf(old);
  if (before && placeOf(before) === place && !isSending(before)) before.remove();
  else if (before) putAway(before);
  const frame = old ?? newFrame(tool);
  frame.inert = false;
  frame.dataset.seen = String(performance.now());
  frame.dataset.place ??= place;
  if (!old) room.append(frame); // it can never be moved: that would load it anew
  frame.contentWindow?.dispatchEvent(new Event('focus')); // it reads what others have made since
  void makeRoom();
  return placeOf(frame);
}

const mayGiveUp = () =>
  confirmDialog('아직 끝나지 않았거나 저장하지 못한 작업이 있어요. 지금 나가면 사라져요.', {
    okLabel: '나가기',
    cancelLabel: '머무르기',
  });

const isUnsavedCanvas = (frame: HTMLIFrameElement) =>
  toolOf(frame) === 'canvas' && frame.hasAttribute('data-dirty');

/** Whether another page may take the place of the shown one. */
export const mayReplace = async () => !toolFrames().slice(0, 1).some(isUnsavedCanvas) || mayGiveUp();

const hasUnsent = () =>
  toolFrames().some(isSending) || openOrders().some((order) => isUnderWay(order) && !order.job_id);

/** Nothing may be sent as whoever signs in next: what takes longer is given up only when the user says so. */
export async function maySignOut(): Promise<boolean> {
  await restEditor(toolFrames());
  for (const end = Date.now() + 2000; hasUnsent() && Date.now() < end; ) await wait(100);
  const isLost = hasUnsent() || toolFrames().some(isUnsavedCanvas) || (await isEditorBusy());
  return !isLost || mayGiveUp();
}
