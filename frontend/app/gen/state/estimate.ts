import { studioApi } from '../../../lib/api/index.ts';
import { spendPress } from '../../../lib/ui/spent-press.ts';
import { sentParams } from '../rules/models.ts';
import { continuePrompt } from '../rules/prompt.ts';
import { change, referenceTags, useWorkspace, type Workspace, workspace } from './workspace.ts';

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

/** Asks for the price of a call again before it is charged. One that has risen since it was `shown` ends the call. */
export async function confirmPrice(shown: Workspace): Promise<void> {
  const asked = pricedBy(shown);
  const { credits, pending } = shown.estimate ?? {};
  if (!asked || credits == null || pending) return;
  const estimate = await studioApi.estimateCredits(...asked).catch(() => {
    throw new Error('가격을 확인하지 못했어요 — 다시 시도해주세요.');
  });
  if (String(pricedBy(workspace())) === String(asked)) change({ estimate });
  if (estimate.credits <= credits) return;
  spendPress(); // a double click must not agree to what nobody has read
  throw new Error(
    `가격이 ${credits} 크레딧에서 ${estimate.credits} 크레딧으로 올랐어요 — 괜찮으면 다시 보내주세요.`,
  );
}

export const estimateText = ({ estimate }: Workspace): string =>
  estimate?.credits == null ? '' : `${estimate.credits} 크레딧${estimate.exact === false ? ' (약)' : ''}`;
