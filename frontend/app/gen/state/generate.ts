import { type GenerationResult, isRefusal, type StartJob } from '../../../lib/api/index.ts';
import { feedPicture, hasSamePictures, sentParams, takesPrompt } from '../rules/models.ts';
import { continuePrompt, resolveMentions, returned } from '../rules/prompt.ts';
import type { ResultRecord } from '../rules/results.ts';
import { resumeChat, sendChat } from './chat.ts';
import { confirmPrice } from './estimate.ts';
import { duringCall, failureText, runJob } from './job.ts';
import {
  canSubmit,
  change,
  isBusy,
  referenceTags,
  setParams,
  showError,
  type Workspace,
  workspace,
} from './workspace.ts';

/** `began` is the page as it was when the job began: what the user has chosen since stays. */
function showMade(
  began: Workspace,
  made: Pick<ResultRecord, 'model_id' | 'prompt' | 'params'>,
  { outputs, generation_id: id }: GenerationResult,
): void {
  const { tab } = began;
  const { params } = made;
  if (outputs.length === 0) {
    showError('생성 결과가 비었습니다.');
    return;
  }
  change((now) => {
    const fed = tab === 'image' ? feedPicture(now.model, outputs[0]) : undefined;
    return {
      results: [...now.results, { id, session_id: now.session, modality: tab, ...made, outputs }],
      pending: undefined,
      lastPrompt: String(params.prompt ?? ''),
      mediaText: now.mediaText === began.mediaText ? undefined : now.mediaText,
      params: hasSamePictures(began.params, now.params) ? { ...now.params, ...fed } : now.params,
      optionsOpen: fed !== undefined,
    };
  });
  if (tab === 'video' && params.start_frame && !workspace().params.start_frame)
    setParams({ start_frame: params.start_frame });
}

/** What the go button and Enter do. */
export async function submitGeneration(): Promise<void> {
  change({ retryable: '' });
  const state = workspace();
  const { tab, model } = state;
  if (tab === 'text') return sendChat();
  if (!model || isBusy(state) || !canSubmit(state)) return;

  const typed = state.prompt.trim();
  const tags = referenceTags(state.params);
  const params = {
    ...(takesPrompt(model) && { prompt: resolveMentions(continuePrompt(state, tags), tags) }),
    ...sentParams(state),
  };
  change({ error: '', prompt: '', pending: { caption: typed, params } });
  const call = async () => {
    try {
      await confirmPrice(state);
      showMade(state, { model_id: model.id, prompt: typed, params }, await runJob(model.id, params));
    } catch (failure) {
      const error = failureText('생성 실패', failure);
      change(({ prompt }) => ({
        error,
        retryable: isRefusal(failure) ? error : '',
        prompt: returned(typed, prompt),
        untouched: { ...state.untouched, prompt: '' },
      }));
    }
  };
  await duringCall(call, { model_id: model.id, params: { ...params, prompt: typed } });
}

/** What becomes of a job that a page before this one has started. */
export async function resumeJob(
  { model_id, params }: StartJob,
  job: Promise<GenerationResult>,
): Promise<void> {
  const began = workspace();
  if (began.tab === 'text') return resumeChat(String(params.prompt), job);
  const result = await job.catch((error) => {
    change(({ prompt }) => ({ prompt: returned(began.pending?.caption ?? '', prompt) }));
    throw error;
  });
  // It may have ended before its session was read.
  if (began.results.some(({ id }) => id === result.generation_id)) return;
  showMade(began, { model_id, prompt: String(params.prompt ?? ''), params }, result);
}
