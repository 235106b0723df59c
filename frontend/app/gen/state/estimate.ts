import { type CreditEstimate, studioApi } from '../../../lib/api/index.ts';
import { spendPress } from '../../../lib/ui/spent-press.ts';
import { cheapestModel, questionOf, turnsToFold } from '../rules/chat.ts';
import { sentParams } from '../rules/models.ts';
import { continuePrompt } from '../rules/prompt.ts';
import { change, referenceTags, useWorkspace, type Workspace, workspace } from './workspace.ts';

type Call = Parameters<typeof studioApi.estimateCredits>;

/** The calls that the next press is charged for, each as all that its price depends on. */
function pricedBy(state: Workspace): Call[] {
  const { ready, tab, model, models, params } = state;
  if (!ready || !model) return [];
  const { count, duration } = sentParams(state);
  const chars = model.cost_unit === 'char' ? continuePrompt(state, referenceTags(params)).trim().length : 0;
  const call: Call = [model.id, Number(count) || 1, Number(duration) || undefined, chars];
  const isLong = tab === 'text' && turnsToFold(state, questionOf(state)).length > 0;
  const summariser = isLong && cheapestModel(models);
  return summariser ? [[summariser.id, 1], call] : [call];
}

async function priceOf(calls: readonly Call[]): Promise<CreditEstimate> {
  const prices = await Promise.all(calls.map((call) => studioApi.estimateCredits(...call)));
  return prices.reduce((sum, { credits, exact }) => ({
    credits: sum.credits + credits,
    exact: sum.exact && exact,
  }));
}

/** Keeps the estimate in step with the settings; gives what ends that. */
export function followPrice(): () => void {
  let newest: Call[] = [];
  return useWorkspace.subscribe(async (state) => {
    const asked = pricedBy(state);
    if (String(asked) === String(newest)) return;
    const sameModel = asked.at(-1)?.[0] === newest.at(-1)?.[0];
    newest = asked;
    change({ estimate: sameModel && state.estimate ? { ...state.estimate, pending: true } : undefined });
    const estimate = asked.length > 0 ? await priceOf(asked).catch(() => undefined) : undefined;
    if (asked === newest) change({ estimate });
  });
}

/**
 * Asks for the price of a call again before it is charged. One that has risen since it was `shown` ends the call. What
 * other windows have said in a chat `meanwhile` counts, too.
 */
export async function confirmPrice(shown: Workspace, meanwhile?: Partial<Workspace>): Promise<void> {
  const asked = pricedBy({ ...shown, ...meanwhile });
  const { credits } = shown.estimate ?? {};
  if (asked.length === 0 || credits == null) return;
  const estimate = await priceOf(asked).catch(() => {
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
