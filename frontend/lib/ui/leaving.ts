import { wait } from '../api/request.ts';
import { LEAVE_EVENT, UNFINISHED_LOCK } from '../host/editor.ts';
import { sendingIn } from '../host/sending.ts';
import { confirmDialog } from './dialogs.ts';

/** A disk that takes longer keeps nobody from leaving. */
const LONGEST_STORING_MS = 2000;
/** Marks a step in the history that was agreed to. */
const AGREED = 'agreed';

const framesIn = (page: Document): Window[] =>
  [...page.querySelectorAll('iframe')].flatMap(({ contentWindow, contentDocument }) =>
    contentWindow && contentDocument ? [contentWindow, ...framesIn(contentDocument)] : [],
  );

/** Has the editor store its last edits, which the browser drops when their frame goes. */
async function storeEdits(): Promise<void> {
  const writes: Promise<unknown>[] = [];
  for (const frame of framesIn(document))
    frame.dispatchEvent(new CustomEvent(LEAVE_EVENT, { detail: writes }));
  await Promise.race([Promise.allSettled(writes), wait(LONGEST_STORING_MS)]);
}

/** The Canvas has said so by a message. While it sends something, it stays as long as it has anything to lose. */
function canvasWouldLose(): boolean {
  const canvas = document.querySelector<HTMLIFrameElement>('iframe[data-dirty]:not([hidden])');
  return canvas !== null && sendingIn([canvas]).length === 0;
}

/**
 * Whether the tool in its frame may be taken away, once the editor has stored what it could. It holds this lock during
 * exports and imports, and while it can't store a project.
 */
export async function mayLeaveTool(isSending = false): Promise<boolean> {
  await storeEdits();
  // Without an encrypted line, a browser offers no locks, and the editor can't run.
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  if (!isSending && !canvasWouldLose() && !held.some(({ name }) => name === UNFINISHED_LOCK)) return true;
  return confirmDialog('아직 끝나지 않았거나 저장하지 못한 작업이 있어요. 지금 나가면 사라져요.', {
    okLabel: '나가기',
    cancelLabel: '머무르기',
  });
}

/** Going back in the history follows no link that could ask. Gives what ends the watch. */
export function askBeforeGoingBack(): () => void {
  const onNavigate = async (event: NavigateEvent) => {
    const { navigationType, destination, cancelable, info } = event;
    // Where another page is loaded, the browser asks.
    if (navigationType !== 'traverse' || !destination.sameDocument || !cancelable || info === AGREED) return;
    event.preventDefault(); // what the editor has under way is known only later
    if (await mayLeaveTool()) navigation.traverseTo(destination.key, { info: AGREED });
  };
  // Not every browser has it.
  window.navigation?.addEventListener('navigate', onNavigate);
  return () => window.navigation?.removeEventListener('navigate', onNavigate);
}
