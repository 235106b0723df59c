import { confirmDialog } from './dialogs.ts';

/** Whether the tool in its frame may be taken away. The editor holds this lock while it exports a film. */
export async function mayLeaveTool(): Promise<boolean> {
  // Without an encrypted line, a browser offers no locks, and the editor can't run.
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  if (!held.some(({ name }) => name === 'tavo-export')) return true;
  return confirmDialog('영상을 내보내는 중이에요. 지금 나가면 내보내기가 중단돼요.', {
    okLabel: '나가기',
    cancelLabel: '계속 내보내기',
  });
}
