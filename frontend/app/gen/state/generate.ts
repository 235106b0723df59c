import { isRefusal, type Model } from '../../../lib/api/index.ts';
import { feedPicture, hasSamePictures, type Params, sentParams, takesPrompt } from '../rules/models.ts';
import { continuePrompt, resolveMentions, returned } from '../rules/prompt.ts';
import { fileUnderRun } from './binding.ts';
import { sendChat } from './chat.ts';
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

/** `began` is the page as it was when the user pressed: what they have chosen since stays. */
async function generate(began: Workspace, model: Model, typed: string, params: Params): Promise<void> {
  const { tab } = began;
  const { outputs, generation_id: id } = await runJob(model.id, params);
  if (outputs.length === 0) return showError('생성 결과가 비었습니다.');
  change((now) => {
    const fed = tab === 'image' ? feedPicture(now.model, outputs[0]) : undefined;
    return {
      results: [...now.results, { id, modality: tab, model_id: model.id, prompt: typed, params, outputs }],
      pending: undefined,
      lastPrompt: String(params.prompt ?? ''),
      mediaText: now.mediaText === began.mediaText ? undefined : now.mediaText,
      params: hasSamePictures(began.params, now.params) ? { ...now.params, ...fed } : now.params,
      optionsOpen: fed !== undefined,
    };
  });
  if (tab === 'video' && params.start_frame && !workspace().params.start_frame)
    setParams({ start_frame: params.start_frame });
  await fileUnderRun();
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
  await duringCall(async () => {
    try {
      await confirmPrice(state);
      await generate(state, model, typed, params);
    } catch (failure) {
      const error = failureText('생성 실패', failure);
      change(({ prompt }) => ({
        error,
        retryable: isRefusal(failure) ? error : '',
        prompt: returned(typed, prompt),
      }));
    }
  });
}
