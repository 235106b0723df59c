/** What the page and the host that frames it tell each other. */
import { oneLine } from '../../../lib/base/text.ts';
import { insideDesktop } from '../../../lib/host/desktop.ts';
import { tellHost } from '../../../lib/host/messages.ts';
import { givenTitle, renameSession } from '../../../lib/library/titles.ts';
import { ensureSession, hasUnsent, isBusy, useWorkspace, type Workspace, workspace } from './workspace.ts';

function titleOf({ session, messages, results }: Workspace): string {
  if (messages.length + results.length === 0) return '';
  const question = messages.find(({ role }) => role === 'user');
  const words = results[0]
    ? results[0].prompt || '새 작업'
    : question?.content || question?.fileName || '새 대화';
  return givenTitle(session) || oneLine(words).slice(0, 24);
}

/** The session that is shown: the page's own once it has begun, and while it holds something, else that of earlier work. */
export function sessionIn(state: Workspace): string {
  const { session, stored, messages, results } = state;
  if ((isBusy(state) && session) || stored.length > 0) return session;
  const newest = results.at(-1);
  if (newest) return newest.session_id;
  const { rid, rsid = '' } = Object.fromEntries(new URLSearchParams(location.search));
  return rid && messages.length > 0 ? rsid : '';
}

function placeOf(state: Workspace) {
  const rsid = sessionIn(state);
  if (rsid) return { rsid };
  const item = state.results.at(-1)?.id; // an old film has no session
  return item ? { reuse: String(item) } : state.model && { model: state.model.id };
}

/** The address follows, so that a reload, the way back and the list of sessions lead here. */
export function tellPlace(state: Workspace): void {
  const { wf, rid: runId, step } = Object.fromEntries(new URLSearchParams(location.search));
  tellHost({
    type: 'qd:place',
    ...placeOf(state),
    ...(wf && runId && { wf, runId, step: Number(step) }),
  });
}

function tellDirty(state: Workspace): void {
  const { prompt, pending, chatDocument, mediaText } = state;
  const words =
    prompt.trim() || titleOf(state) || pending?.caption || (chatDocument ?? mediaText)?.name || '';
  tellHost({ type: 'qd:dirty', dirty: hasUnsent(state), words: oneLine(words).slice(0, 40) });
}

function onMessage({ origin, source, data }: MessageEvent): void {
  if (origin !== location.origin || source !== window.parent || data?.type !== 'qd:rename') return;
  const title = typeof data.title === 'string' && data.title.trim().slice(0, 40);
  if (!title) return;
  renameSession(ensureSession(), title);
  tellHost({ type: 'qd:title', title });
}

function onKey(event: KeyboardEvent): void {
  const { key, ctrlKey, altKey, metaKey, shiftKey, target } = event;
  const typing =
    target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea, select'));
  if (insideDesktop && ctrlKey && key === 'Tab') tellHost({ type: 'qd:cycle', back: shiftKey });
  else if (/^w$/i.test(key) && !metaKey && !typing && (altKey ? !ctrlKey : ctrlKey && insideDesktop))
    tellHost({ type: 'qd:close' });
  else return;
  event.preventDefault();
}

/** Gives what ends it. */
export function talkToHost(): () => void {
  tellDirty(workspace());
  const unsubscribe = useWorkspace.subscribe((state, before) => {
    const changed = (...keys: (keyof Workspace)[]) => keys.some((key) => state[key] !== before[key]);
    const title = changed('messages', 'results') && titleOf(state);
    if (title) tellHost({ type: 'qd:title', title });
    if (sessionIn(state) !== sessionIn(before)) tellPlace(state);
    tellDirty(state);
  });
  addEventListener('message', onMessage);
  addEventListener('keydown', onKey);
  return () => {
    unsubscribe();
    removeEventListener('message', onMessage);
    removeEventListener('keydown', onKey);
  };
}
