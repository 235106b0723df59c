import { studioApi } from '../../../lib/api/index.ts';
import { sentParams } from '../rules/models.ts';
import { continuePrompt } from '../rules/prompt.ts';
import { change, referenceTags, useWorkspace, type Workspace } from './workspace.ts';

/** All that the price depends on. */
function pricedBy(state: Workspace): Parameters<typeof studioApi.estimateCredits> | undefined {
  const { ready, model, params } = state;
  if (!ready || !model) return undefined;
  const { count, duration } = sentParams(state);
  const chars = model.cost_unit === 'char' ? continuePrompt(state, referenceTags(params)).trim().length : 0;
  return [model.id, Number(count) || 1, Number(duration) || undefined, chars];
}

/** Keeps the estimate in step with the settings; gives what ends that. */
export function followPrice(): () => void {
  let newest: ReturnType<typeof pricedBy>;
  return useWorkspace.subscribe(async (state) => {
    const asked = pricedBy(state);
    if (String(asked) === String(newest)) return;
    const sameModel = asked?.[0] === newest?.[0];
    newest = asked;
    change({ estimate: sameModel && state.estimate ? { ...state.estimate, pending: true } : undefined });
    const estimate = asked && (await studioApi.estimateCredits(...asked).catch(() => undefined));
    if (asked === newest) change({ estimate });
  });
}

export const estimateText = ({ estimate }: Workspace): string =>
  estimate?.credits == null ? '' : `${estimate.credits} 크레딧${estimate.exact === false ? ' (약)' : ''}`;
