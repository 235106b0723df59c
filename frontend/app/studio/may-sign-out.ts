import { wait } from '../../lib/api/request.ts';
import { isUnderWay, openOrders } from '../../lib/runs/orders.ts';
import { confirmDialog } from '../../lib/ui/dialogs.ts';
import { isEditorBusy, restEditor } from './editor.ts';
import { isSending, openPages } from './frames.ts';

const hasUnsent = () =>
  openPages().some(isSending) || openOrders().some((order) => isUnderWay(order) && !order.job_id);

/** Nothing may be sent as whoever signs in next: what takes longer is given up only when the user says so. */
export async function maySignOut(): Promise<boolean> {
  await restEditor(openPages());
  for (const end = Date.now() + 2000; hasUnsent() && Date.now() < end; ) await wait(100);
  const isFinished = !hasUnsent() && !openPages().some(({ isDirty }) => isDirty);
  if (isFinished && !(await isEditorBusy())) return true;
  return confirmDialog('아직 끝나지 않았거나 저장하지 못한 작업이 있어요. 지금 나가면 사라져요.', {
    okLabel: '나가기',
    cancelLabel: '머무르기',
  });
}
