import { UNFINISHED_LOCK } from '../host/editor.ts';
import { confirmDialog } from './dialogs.ts';

let canvasWouldLose = false;

/** The Canvas says so by a message, as its page lives in a frame. */
export function holdCanvas(wouldLose: boolean): void {
  canvasWouldLose = wouldLose;
}

/**
 * Whether the tool in its frame may be taken away. The editor holds this lock during exports and imports, and while it
 * can't store a project.
 */
export async function mayLeaveTool(): Promise<boolean> {
  // Without an encrypted line, a browser offers no locks, and the editor can't run.
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  if (!canvasWouldLose && !held.some(({ name }) => name === UNFINISHED_LOCK)) return true;
  return confirmDialog('아직 끝나지 않았거나 저장하지 못한 작업이 있어요. 지금 나가면 사라져요.', {
    okLabel: '나가기',
    cancelLabel: '머무르기',
  });
}

/** Going back in the history follows no link that could ask. Gives what ends the watch. */
export function askBeforeGoingBack(): () => void {
  const onNavigate = async (event: NavigateEvent) => {
    const { navigationType, destination, cancelable } = event;
    // Where another page is loaded, the browser asks.
    if (!canvasWouldLose || navigationType !== 'traverse' || !destination.sameDocument || !cancelable) return;
    event.preventDefault();
    if (!(await mayLeaveTool())) return;
    holdCanvas(false);
    navigation.traverseTo(destination.key);
  };
  // Not every browser has it.
  window.navigation?.addEventListener('navigate', onNavigate);
  return () => window.navigation?.removeEventListener('navigate', onNavigate);
}
