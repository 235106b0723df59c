/** What can be done with the results of the session. */
import { reasonOf } from '../../../lib/api/index.ts';
import { openTool, tellHost } from '../../../lib/host/messages.ts';
import { confirmDialog } from '../../../lib/ui/dialogs.ts';
import { downloadToFile } from '../../../lib/ui/download.ts';
import { accepts, feedPicture, restorableParams } from '../rules/models.ts';
import { downloadName, type ResultItem } from '../rules/results.ts';
import { isToolFile } from '../rules/tiles.ts';
import { boundSession } from './binding.ts';
import { removeOutput, removeWhole, withResults } from './deletions.ts';
import { sessionIn } from './host.ts';
import { change, focusPrompt, isBusy, selectModel, showError, workspace } from './workspace.ts';

export function restoreSettings(made: Pick<ResultItem, 'model_id' | 'prompt' | 'params'>): void {
  const { models, model } = workspace();
  selectModel(models.find(({ id }) => id === made.model_id) ?? model, restorableParams(made.params));
  change({ prompt: made.prompt ?? '' });
  focusPrompt();
}

export function continueEditing(item: ResultItem): void {
  change({ optionsOpen: true });
  if (item.type !== 'image') {
    restoreSettings(item);
    return;
  }
  const { models, model } = workspace();
  const editor = accepts(model, 'init_image')
    ? model
    : (models.find(({ id }) => id === 'flux-kontext-pro') ??
      models.find((one) => accepts(one, 'init_image')));
  if (!editor) {
    showError('이미지 편집을 지원하는 모델이 없습니다.');
    return;
  }
  selectModel(editor, feedPicture(editor, item.url));
  change({ prompt: '' });
  focusPrompt();
}

export const openAsVideo = ({ prompt, url }: Pick<ResultItem, 'prompt' | 'url'>) =>
  openTool({ app: 'video', prompt: (prompt ?? '').slice(0, 2000), frame: url });

export async function downloadResult(item: ResultItem): Promise<void> {
  const failure = await downloadToFile(item.url, downloadName(item));
  // The viewer would hide the line.
  if (failure) change({ error: failure, viewed: undefined });
}

const DELETION_FAILED = '삭제 실패: ';

/** Whether the user agreed and the service deleted. */
async function deleteAfterAsking(question: string, remove: () => Promise<unknown>): Promise<boolean> {
  if (!(await confirmDialog(question, { danger: true }))) return false;
  if (workspace().error.startsWith(DELETION_FAILED)) showError('');
  try {
    await remove();
    return true;
  } catch (error) {
    showError(DELETION_FAILED + reasonOf(error));
    return false;
  }
}

export const deleteOutput = (id: number, url: string) =>
  deleteAfterAsking('이 생성물을 삭제할까요?', () => removeOutput(id, url));

export async function deleteCurrentSession(): Promise<void> {
  const { session, tab, results: shown } = workspace();
  if (!session || isBusy(workspace())) return;
  const question = `${tab === 'text' ? '이 대화를' : '이 세션 기록을 모두'} 삭제할까요? 복구할 수 없어요.`;
  // A converted file stays: what is made of it has a session of its own.
  const session_id = (!shown.slice(-1).some(isToolFile) && sessionIn(workspace())) || session;
  if (!(await deleteAfterAsking(question, () => removeWhole({ session_id })))) return;
  change((now) => ({
    // The page may also show what it went on from, such as an earlier round's.
    ...withResults(
      now,
      now.results.filter((made) => made.session_id !== session_id),
    ),
    session: boundSession(),
    lastPrompt: '',
    messages: [],
    summary: undefined,
    stored: [],
    cleared: [],
    mediaText: undefined,
  }));
  if (tab === 'text') tellHost({ type: 'qd:title', title: '' });
}
