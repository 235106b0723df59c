import { isUnanswered, reasonOf, statusOf, studioApi } from '../../../lib/api/index.ts';
import { tellHost } from '../../../lib/host/messages.ts';
import type { Params } from '../rules/models.ts';
import { boundWorkflowId } from './binding.ts';
import { change, ensureSession, whileBusy } from './workspace.ts';

/** A job whose result the library keeps under the tab's session. */
export const runJob = (modelId: string, params: Params) =>
  studioApi.runGeneration(modelId, params, ensureSession(), boundWorkflowId(), {
    onProgress: (jobState) => change({ jobState }),
  });

/** Keeps the page busy during a call; whatever comes of it, the balance may have changed. */
export const duringCall = (call: () => Promise<void>) =>
  whileBusy(() =>
    call().finally(() => {
      change({ jobState: '', pending: undefined });
      tellHost({ type: 'qd:credit' });
    }),
  );

export function failureText(what: string, error: unknown): string {
  const status = statusOf(error);
  const text = `${what}${status ? ` (${status})` : ''}: ${reasonOf(error)}`;
  return isUnanswered(error)
    ? `${text} — 이미 만들어졌을 수 있으니, 다시 보내기 전에 라이브러리에서 확인해주세요.`
    : text;
}
