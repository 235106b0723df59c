/** What can be done with the results of the session. */
import { reasonOf, studioApi } from '../../../lib/api/index.ts';
import { openTool, tellHost } from '../../../lib/host/messages.ts';
import { renameSession } from '../../../lib/library/titles.ts';
import { confirmDialog } from '../../../lib/ui/dialogs.ts';
import { downloadToFile } from '../../../lib/ui/download.ts';
import { accepts, feedPicture, restorableParams, withoutPictures } from '../rules/models.ts';
import { downloadName, type ResultItem, withoutOutput } from '../rules/results.ts';
import { type Bundle, belongsTo } from '../rules/tiles.ts';
import { boundSession } from './binding.ts';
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

/** With an address, only that one of an item's outputs. */
type Deletion = Bundle & { url?: string };

const deletions = new BroadcastChannel('gen_deletions');

/** For the pages that show it too, out of sight and in other windows: it would come back from there. */
export const tellDeleted = (deletion: Deletion) => deletions.postMessage(deletion);

/** Gives what ends it. */
export function followDeletions(): () => void {
  const take = (deletion: Deletion): unknown => {
    const { session, results } = workspace();
    if (deletion.url) return removeOutput(deletion.id, deletion.url);
    if (!belongsTo(deletion, { session_id: session, id: results[0]?.id })) return;
    // A call goes on from what it began with.
    return isBusy(workspace()) ? setTimeout(take, 1000, deletion) : removeSession();
  };
  deletions.onmessage = ({ data }) => take(data);
  return () => {
    deletions.onmessage = null;
  };
}

/** Whether the user agreed and the service deleted. */
async function deleteAfterAsking(question: string, remove: () => Promise<unknown>): Promise<boolean> {
  if (!(await confirmDialog(question, { danger: true }))) return false;
  try {
    await remove();
  } catch (error) {
    showError(`삭제 실패: ${reasonOf(error)}`);
    return false;
  }
  // The host's list of sessions reloads on this.
  tellHost({ type: 'qd:credit' });
  return true;
}

const removeOutput = (id: number | undefined, url: string) =>
  change(({ results, params }) => ({
    results: withoutOutput(results, id, url),
    params: withoutPictures(params, [url]),
  }));

export async function deleteOutput(id: number, url: string): Promise<void> {
  if (!(await deleteAfterAsking('이 생성물을 삭제할까요?', () => studioApi.deleteGeneration(id, url))))
    return;
  removeOutput(id, url);
  tellDeleted({ id, url });
}

function removeSession(): void {
  const { session, tab } = workspace();
  renameSession(session, '');
  change(({ results, params }) => ({
    session: boundSession(),
    lastPrompt: '',
    messages: [],
    summary: undefined,
    stored: [],
    cleared: [],
    results: [],
    mediaText: undefined,
    params: withoutPictures(
      params,
      results.flatMap(({ outputs }) => outputs),
    ),
  }));
  if (tab === 'text') tellHost({ type: 'qd:title', title: '' });
}

export async function deleteCurrentSession(): Promise<void> {
  const { session, tab } = workspace();
  if (!session || isBusy(workspace())) return;
  const question = `${tab === 'text' ? '이 대화를' : '이 세션 기록을 모두'} 삭제할까요? 복구할 수 없어요.`;
  if (!(await deleteAfterAsking(question, () => studioApi.deleteSessionGenerations(session)))) return;
  removeSession();
  tellDeleted({ sessions: [session] });
}
