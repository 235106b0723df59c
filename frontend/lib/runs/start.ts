/** Starting a whole workflow, from the Canvas or the market. What stops it is thrown, in the words to show. */
import { messageOf, studioApi, type Workflow, type WorkflowEstimate } from '../api/index.ts';
import { openTool } from '../host/messages.ts';
import { isPutAway } from '../host/sending.ts';
import { confirmDialog } from '../ui/dialogs.ts';
import type { RunMirror } from './mirrors.ts';
import { sourcesOf } from './references.ts';
import { nextStep, type RunStep } from './steps.ts';

export function refuseMissing(nodeIds: readonly string[]): void {
  if (nodeIds.length > 0) throw new Error(`먼저 ${nodeIds.join(', ')} 노드를 실행해주세요.`);
}

/** A run walks the list in its order, so every node must find its sources before it. */
function checkOrder({ graph: { nodes } }: Workflow): void {
  const before = new Set<string>();
  for (const node of nodes) {
    if (!node.source) refuseMissing(sourcesOf(node).filter((id) => !before.has(id)));
    before.add(node.id);
  }
}

function chargeOf(estimate: WorkflowEstimate | undefined): string {
  if (!estimate) return '알 수 없음';
  const { credits, max_credits, exact, exempt } = estimate;
  if (exempt) return `차감 면제 (원가 기준 ${credits} 크레딧 상당)`;
  if (max_credits > credits) return `${credits}~${max_credits} 크레딧`;
  return `${credits} 크레딧${exact ? '' : ' (약)'}`;
}

/** Whether the user agrees to what the run will cost. */
export async function confirmRun(workflow: Workflow, heading: string): Promise<boolean> {
  checkOrder(workflow);
  const estimate = await studioApi.estimateWorkflow(workflow.id).catch(() => undefined);
  if (estimate?.missing?.length)
    throw new Error(`사용할 수 없는 모델이 있어 실행할 수 없습니다: ${estimate.missing.join(', ')}`);
  if (estimate && !estimate.enough)
    throw new Error(
      `크레딧이 부족합니다 — 필요 ${estimate.max_credits ?? estimate.credits}, 잔여 ${estimate.balance}`,
    );
  const size = workflow.graph.nodes.length;
  return confirmDialog(`${heading}\n\n예상 차감: ${chargeOf(estimate)}\n노드 ${size}개\n\n계속할까요?`);
}

/** The library folder of a workflow's results. A run goes on without one: `warn` hears why. */
export const workflowFolder = ({ id, name }: Workflow, warn?: (text: string) => void) =>
  studioApi.ensureFolder((name || '워크플로우').slice(0, 60), '워크플로우', id).catch(() => {
    warn?.('워크플로우 폴더를 만들지 못했습니다 — 결과는 라이브러리 받은함에 저장됩니다.');
    return undefined;
  });

/** Asks the host for the step's tool, which takes this page's place. With `run`, the tool starts by itself. */
export function openStep(step: RunStep, place: { wf: string; runId: string; run?: boolean }): void {
  if (isPutAway()) throw new Error('다른 도구를 열어서 여기서 멈췄어요');
  openTool({
    app: step.app,
    model: step.model,
    prompt: step.prompt,
    frame: step.frame,
    params: step.params,
    step: step.index,
    ...place,
  });
}

export async function openFirstStep(workflow: Workflow, runId: string, run: RunMirror): Promise<void> {
  const step = await nextStep(workflow, runId, run, 0).catch((error) => {
    throw new Error(`실행을 시작하지 못했습니다: ${messageOf(error, '연결 오류')} — 다시 시도해주세요.`);
  });
  if (!step) throw new Error('실행할 노드가 없습니다.');
  openStep(step, { wf: workflow.id, runId, run: true });
}
