/**
 * The tools' pages in their frames, as the tabs of a browser: one is shown, and those before it stay as they were left.
 * Each is marked with the place that leads to it.
 */
import { uniqueText } from '../../lib/base/text.ts';
import type { StudioTool } from '../../lib/host/tools.ts';
import { isUnderWay, openOrders } from '../../lib/runs/orders.ts';
import { followOrders } from './credits.ts';
import { isEditorBusy, restEditor } from './editor.ts';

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
export const isSending = ({ contentDocument: page }: HTMLIFrameElement) =>
  Boolean(page?.querySelector(':root[data-sending]:not(:has(.dlg))'));

/** Whether something would be lost with a page, or looked for in vain: no list has a session before its first result. */
const isNeeded = (frame: HTMLIFrameElement) =>
  frame.hasAttribute('data-dirty') ||
  isSending(frame) ||
  openOrders().some(
    (order) => isUnderWay(order) && order.session_id === namesAt(frame.dataset.place).get('rsid'),
  );

/** The page that a link leads to: of a tool's pages with all that the place names, the one that was seen last. */
function pageAt(place: string, tool: string): HTMLIFrameElement | undefined {
  const names = [...namesAt(place)];
  const isThere = ({ dataset }: HTMLIFrameElement) => {
    const its = namesAt(dataset.place);
    // A Canvas is there for every round of its workflow.
    const isSame = ([name, value]: [string, string]) =>
      its.get(name) === value || (tool === 'canvas' && name === 'rid');
    // A library that goes on with one of its results is that result's tool, and names it.
    const hasGoneOn = tool === 'library' && its.size !== names.length;
    return dataset.tool === tool && !hasGoneOn && names.every(isSame);
  };
  // The Canvas and the windows of its nodes add to what the others show: a new page reads what is there by now. But it
  // would lack what a page that was left has yet to send or to save.
  const isShared = names.some(([name, value]) => name === 'rid' || value.startsWith('wr_'));
  return toolFrames().find((frame) => isThere(frame) && (!isShared || !frame.inert || isNeeded(frame)));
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
