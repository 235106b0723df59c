/** What the editor, in its own frame within its tool's page, has to finish before that page may go. */
import { wait } from '../../lib/api/request.ts';
import { LEAVE_EVENT, UNFINISHED_LOCK } from '../../lib/host/editor.ts';

/** A disk that takes longer keeps nobody from leaving. */
const LONGEST_STORING_MS = 2000;

/** Has the editor stop playing, and store its last edits. */
export async function restEditor(pages: readonly { frame: HTMLIFrameElement }[]): Promise<void> {
  const writes: Promise<unknown>[] = [];
  // A page of the browser's own, as where a tool could not be loaded, lets nobody in.
  for (const { frame } of pages)
    frame.contentDocument?.defaultView?.dispatchEvent(new CustomEvent(LEAVE_EVENT, { detail: writes }));
  await Promise.race([Promise.allSettled(writes), wait(LONGEST_STORING_MS)]);
}

/** It holds this lock during exports and imports, and while it can't store a project. */
export async function isEditorBusy(): Promise<boolean> {
  // Without an encrypted line, a browser offers no locks, and the editor can't run.
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  return held.some(({ name }) => name === UNFINISHED_LOCK);
}
