/**
 * The tools' pages in their frames, as the tabs of a browser: one is shown, and those before it stay as they were left.
 * Each is marked with the place that leads to it.
 */
import { wait } from '../../lib/api/request.ts';
import { uniqueText } from '../../lib/base/text.ts';
import type { StudioTool } from '../../lib/host/tools.ts';
import { isUnderWay, openOrders } from '../../lib/runs/orders.ts';
import { confirmDialog } from '../../lib/ui/dialogs.ts';
import { isEditorBusy, restEditor } from '../../lib/ui/leaving.ts';
import { followOrders } from './credits.ts';

/** Of more, the longest unseen go. */
const MOST_UNSEEN = 8;
/** These only show what the service has, and would show it as it was. */
const NEVER_KEPT = ['library', 'market'];

/** What an entry of the browser's history remembers beside its address. */
export interface Entry {
  user: string;
  /** The id of the page that is shown there; empty for a new one. */
  page: string;
}

/** The one that is shown comes first, then the one before it, and so on. */
export const toolFrames = () =>
  [...document.querySelectorAll<HTMLIFrameElement>('iframe[data-tool]')].sort(
    (a, b) => Number(b.dataset.seen) - Number(a.dataset.seen),
  );

const isOf = (tool: string, { dataset }: HTMLIFrameElement) => dataset.tool === tool;

function namesAt(place = ''): URLSearchParams {
  const names = new URLSearchParams(place.replace(/^[^?]*/, ''));
  if (names.has('node')) names.delete('wf'); // it is for a new workflow, which begins with that node
  return names;
}

/** What a page is for: a session or a workflow, else all that its place names. */
function subjectOf({ dataset: { tool, place } }: HTMLIFrameElement): string {
  const names = namesAt(place);
  // Two editors would keep each other from opening a project.
  return tool === 'edit' ? tool : `${tool} ${names.get(tool === 'canvas' ? 'wf' : 'rsid') ?? names}`;
}

/** One that asks something doesn't go on by itself. */
const isSending = ({ contentDocument: page }: HTMLIFrameElement) =>
  Boolean(page?.querySelector(':root[data-sending]:not(:has(.dlg))'));

/** Whether something would be lost with a page, or looked for in vain: no list has a session before its first result. */
const isNeeded = (frame: HTMLIFrameElement) =>
  frame.hasAttribute('data-dirty') ||
  isSending(frame) ||
  openOrders().some((order) => isUnderWay(order) && subjectOf(frame).endsWith(` ${order.session_id}`));

/** The page that a link leads to: of a tool's pages with all that the place names, the one that was seen last. */
function pageAt(place: string, tool: string): HTMLIFrameElement | undefined {
  const names = [...namesAt(place)];
  return toolFrames().find((frame) => {
    const its = namesAt(frame.dataset.place);
    // For another round, too: a second page of a workflow would lack what was changed on the first.
    const isSecond = (name: string) => name === 'rid' && tool === 'canvas' && isNeeded(frame);
    return isOf(tool, frame) && names.every(([name, value]) => its.get(name) === value || isSecond(name));
  });
}

async function makeRoom(): Promise<void> {
  const isEditing = await isEditorBusy();
  const subjects = new Set<string>();
  for (const [index, frame] of toolFrames().entries()) {
    const { tool = '' } = frame.dataset;
    const subject = subjectOf(frame);
    const isOver = index > MOST_UNSEEN || NEVER_KEPT.includes(tool) || subjects.has(subject);
    if (frame.inert && isOver && !(tool === 'edit' ? isEditing : isNeeded(frame))) frame.remove();
    subjects.add(subject);
  }
  followOrders();
}

/** What had the keys in a page when they went elsewhere: the browser forgets it. */
const fields = new WeakMap<HTMLIFrameElement, HTMLElement>();

function keepField(): void {
  const frame = document.activeElement;
  const field = frame instanceof HTMLIFrameElement && frame.contentDocument?.activeElement;
  if (field) fields.set(frame, field as HTMLElement);
}
addEventListener('pointerdown', keepField, true);

function putAway(frame: HTMLIFrameElement): void {
  void restEditor([frame]); // before what is being typed there loses the focus
  keepField();
  // They would go on getting the keys.
  fields.get(frame)?.blur();
  frame.blur();
  frame.inert = true;
  for (const medium of frame.contentDocument?.querySelectorAll<HTMLMediaElement>('audio, video') ?? [])
    medium.pause();
}

function loadFrame(room: HTMLElement, place: string, { id, label, src }: StudioTool): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  Object.assign(frame.dataset, { tool: id, place });
  // Only what isn't laid out can't take the focus by itself.
  frame.className = 'absolute inset-0 size-full border-0 inert:hidden';
  frame.title = label;
  frame.allow = 'fullscreen; microphone; clipboard-read; clipboard-write';
  frame.src = src;
  room.append(frame); // it can never be moved: that would load it anew
  return frame;
}

/** Any other may hold what the user is writing. */
const hasFailedToOpen = ({ contentDocument: page }: HTMLIFrameElement) =>
  !page || page.querySelector('[data-failed]') !== null;

/** Shows the page that the history remembers for a place, else the one that a link to it leads to, else a new one. */
export function showFrame(
  room: HTMLElement,
  place: string,
  tool: StudioTool,
  page: string | undefined,
): HTMLIFrameElement {
  const frames = toolFrames();
  const [before] = frames;
  // Who goes back to an empty page, or wants a new one, isn't given what they were at.
  const isNew = page !== undefined && !place.includes('?');
  const old = frames.find(({ id }) => id === page) ?? (isNew ? undefined : pageAt(place, tool.id));
  if (old && hasFailedToOpen(old)) old.contentWindow?.location.replace(old.src);
  if (old && old === before) return old;
  if (before) putAway(before);
  const frame = old ?? loadFrame(room, place, tool);
  frame.id ||= page || uniqueText();
  frame.inert = false;
  frame.dataset.seen = String(performance.now());
  delete frame.dataset.note;
  frame.contentWindow?.focus(); // it reads what others have made since
  fields.get(frame)?.focus();
  void makeRoom();
  return frame;
}

const mayGiveUp = () =>
  confirmDialog('아직 끝나지 않았거나 저장하지 못한 작업이 있어요. 지금 나가면 사라져요.', {
    okLabel: '나가기',
    cancelLabel: '머무르기',
  });

const isUnsavedCanvas = (frame: HTMLIFrameElement) =>
  isOf('canvas', frame) && frame.hasAttribute('data-dirty');

const hasUnsent = () =>
  toolFrames().some(isSending) || openOrders().some((order) => isUnderWay(order) && !order.job_id);

/** Nothing may be sent as whoever signs in next: what takes longer is given up only when the user says so. */
export async function maySignOut(): Promise<boolean> {
  await restEditor(toolFrames());
  for (const end = Date.now() + 2000; hasUnsent() && Date.now() < end; ) await wait(100);
  const isLost = hasUnsent() || toolFrames().some(isUnsavedCanvas) || (await isEditorBusy());
  return !isLost || mayGiveUp();
}
