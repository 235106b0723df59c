/**
 * The tools' pages in their frames, as the tabs of a browser: one is shown, and those before it stay as they were left.
 * There is no strip of tabs. Instead, each is found where its user looks for it:
 *
 *   a step of the history      leads to the page that was shown there
 *   a row of a tool's list     to the page with that session or workflow
 *   the tool's own link        to its page that was seen last, but not into a workflow that has gone on elsewhere
 *   the rows above the list    to each page with something unfinished
 */
import { uniqueText } from '../../lib/base/text.ts';
import { forwardParams } from '../../lib/host/open-request.ts';
import type { StudioTool } from '../../lib/host/tools.ts';
import { sessionTitle } from '../../lib/library/titles.ts';
import { isUnderWay, type Order, openOrders } from '../../lib/runs/orders.ts';
import { isEditorBusy, restEditor } from './editor.ts';
import { followOrders } from './orders.ts';

/** Of more, the longest unseen go. */
const MOST_UNSEEN = 8;
/** These show what the service has, and would show it as it was. */
const ALWAYS_NEW = ['library', 'market'];

/** What an entry of the browser's history remembers beside its address. */
export interface Entry {
  user: string;
  /** The id of the page that is shown there; empty for a new one. */
  page: string;
}

export interface OpenPage {
  readonly id: string;
  /** The library becomes the tool with which the user goes on from an item. */
  tool: string;
  /** Inert while another one is shown. It can never be moved: that would load it anew. */
  readonly frame: HTMLIFrameElement;
  /** The address that leads to it. */
  place: string;
  /** Something in it was neither sent nor saved. */
  isDirty: boolean;
  /** What its user knows it by. */
  words: string;
  /** Its workflow goes on without it: on the Canvas, or with the next step. */
  isPassed: boolean;
  /** What it has had to say out of sight. */
  note: string;
  /** What had the keys when they went elsewhere: the browser forgets it. */
  field: HTMLElement | undefined;
}

let pages: readonly OpenPage[] = [];

/** The one that is shown comes first, then the one before it, and so on. */
export function openPages(): readonly OpenPage[] {
  pages = pages.filter(({ frame }) => frame.isConnected);
  return pages;
}

const namesIn = (place: string) => new URLSearchParams(place.replace(/^[^?]*/, ''));

/** What a page goes on with. Nothing for a new one, and for what is handed over: an old page may have used that up. */
function subjectOf({ tool, place }: Pick<OpenPage, 'tool' | 'place'>): string | null {
  const names = namesIn(place);
  if (tool === 'canvas') return names.has('node') ? null : names.get('wf');
  return names.get('rsid') ?? names.get('reuse') ?? (names.has('step') ? place : null);
}

/** One that asks something doesn't go on by itself. */
export const isSending = ({ frame }: OpenPage) =>
  Boolean(frame.contentDocument?.querySelector(':root[data-sending]:not(:has(.dlg))'));

/** Whether it holds what its user has yet to send, or a run that waits for them. */
const isWaiting = (page: OpenPage) =>
  page.isDirty || isSending(page) || (!page.isPassed && namesIn(page.place).has('step'));

/** Whether something would be lost with a page, or looked for in vain. */
const isUnfinished = (page: OpenPage) =>
  isWaiting(page) || openOrders().some((order) => isUnderWay(order) && order.session_id === subjectOf(page));

/** Pages out of sight, and sessions with a job that are not `listed`: a list has them only once they have a result. */
export function unfinishedIn(
  tool: string,
  listed: readonly unknown[] = [],
): Pick<OpenPage, 'id' | 'place' | 'words' | 'isDirty'>[] {
  const pagesThere = openPages().filter((page) => !page.frame.inert || isWaiting(page));
  const known = [...listed, ...pagesThere.map(subjectOf)];
  const isNews = (order: Order) =>
    order.tool === tool && isUnderWay(order) && !known.includes(order.session_id);
  return [
    ...pagesThere.filter((page) => page.tool === tool && page.frame.inert),
    ...openOrders()
      .filter(isNews)
      .map(({ idempotency_key: id, session_id = '', params }) => ({
        id,
        place: `/studio/${tool}?rsid=${session_id}`,
        words: sessionTitle({ session_id, prompt: String(params.prompt ?? '') }),
        isDirty: false,
      })),
  ];
}

const workflowOf = ({ place }: OpenPage) => namesIn(place).get('wf');

/** Who has gone on in a workflow, and then asks for a tool, doesn't mean the node that it was last used for. */
const isBehind = (page: OpenPage) =>
  // A node's chat that was chosen from the list shows no workflow, but what is asked there goes on in it.
  (page.frame.inert && !workflowOf(page) && /text[?]rsid=wr_/.test(page.place)) ||
  (page.isPassed && openPages().find((one) => workflowOf(one) === workflowOf(page)) !== page);

/** The page that a link leads to. Of several, as all of a tool's are for its own link, the one that was seen last. */
function pageAt(place: string, tool: string): OpenPage | undefined {
  const subject = subjectOf({ tool, place });
  const isOwnLink = !place.includes('?') && !ALWAYS_NEW.includes(tool);
  const isThere = (page: OpenPage) =>
    page.tool === tool && (isOwnLink ? !isBehind(page) : subject !== null && subjectOf(page) === subject);
  // The Canvas and the windows of its nodes add to what the others show: a new page reads what is there by now. But it
  // would lack what a page that was left has yet to send or to save.
  const isShared = /[?&](rid=|rsid=wr_)/.test(place);
  return openPages().find((page) => isThere(page) && (!isShared || !page.frame.inert || isUnfinished(page)));
}

async function makeRoom(): Promise<void> {
  const isEditing = await isEditorBusy();
  const subjects = new Set<string>();
  for (const [index, page] of openPages().entries()) {
    const { tool, place, frame } = page;
    const subject = `${tool} ${subjectOf(page) ?? place}`;
    const isOver = index > MOST_UNSEEN || ALWAYS_NEW.includes(tool) || subjects.has(subject);
    if (frame.inert && isOver && !(tool === 'edit' ? isEditing : isUnfinished(page))) frame.remove();
    subjects.add(subject);
  }
  followOrders();
}

function keepField(): void {
  const page = pages.find(({ frame }) => frame === document.activeElement);
  const field = page?.frame.contentDocument?.activeElement;
  if (page && field) page.field = field as HTMLElement;
}
addEventListener('pointerdown', keepField, true);

function putAway(page: OpenPage): void {
  const { frame } = page;
  void restEditor([page]); // before what is being typed there loses the focus
  keepField();
  // They would go on getting the keys.
  page.field?.blur();
  frame.blur();
  frame.inert = true;
  for (const medium of frame.contentDocument?.querySelectorAll<HTMLMediaElement>('audio, video') ?? [])
    medium.pause();
}

const srcOf = ({ src }: StudioTool, place: string) => src + forwardParams(namesIn(place));

function loadPage(room: HTMLElement, place: string, tool: StudioTool, id?: string): OpenPage {
  const frame = document.createElement('iframe');
  // Only what isn't laid out can't take the focus by itself.
  frame.className = 'absolute inset-0 size-full border-0 inert:hidden';
  frame.allow = 'fullscreen; microphone; clipboard-read; clipboard-write';
  frame.src = srcOf(tool, place);
  room.append(frame);
  return {
    ...{ id: id || uniqueText(), tool: tool.id, frame, place },
    ...{ isDirty: false, words: '', isPassed: false, note: '', field: undefined },
  };
}

/** It says so, or isn't ours but a gateway's. Any other may hold what the user is writing. */
const hasFailedToOpen = ({ contentDocument: page }: HTMLIFrameElement) =>
  !page || page.querySelector('[data-failed], body:not(:has(#root)) > :not(script)') !== null;

/** Shows the page that the history remembers for a place, else the one that a link to it leads to, else a new one. */
export function showPage(room: HTMLElement, place: string, tool: StudioTool, id?: string): OpenPage {
  const [before] = openPages();
  // Who goes back to an empty page, or wants a new one, isn't given what they were at.
  const isNew = id !== undefined && !place.includes('?');
  const old = pages.find((page) => page.id === id) ?? (isNew ? undefined : pageAt(place, tool.id));
  if (old && hasFailedToOpen(old.frame)) old.frame.contentWindow?.location.replace(srcOf(tool, old.place));
  if (old && old === before) return old;
  if (before) putAway(before);
  const page = old ?? loadPage(room, place, tool, id);
  pages = [page, ...pages.filter((one) => one !== page)];
  page.frame.inert = false;
  page.note = '';
  page.frame.contentWindow?.focus(); // it reads what others have made since
  page.field?.focus();
  void makeRoom();
  return page;
}
