import type { Workflow } from '../../lib/api/index.ts';
import { whileSending } from '../../lib/host/sending.ts';
import { newRunId } from '../../lib/runs/ids.ts';
import { createRun } from '../../lib/runs/run-store.ts';
import { confirmRun, openFirstStep, workflowFolder } from '../../lib/runs/start.ts';

export const MARKET_FILTERS = [
  ['', '전체'],
  ['image', '이미지'],
  ['video', '비디오'],
  ['audio', '오디오'],
  ['text', '채팅'],
] as const;

export function offeredWorkflows(workflows: readonly Workflow[], filter: string, search: string): Workflow[] {
  const wanted = search.trim().toLowerCase();
  return workflows.filter(
    ({ builtin, category, name, description, graph }) =>
      builtin &&
      (!filter || category === filter) &&
      `${name} ${description} ${JSON.stringify(graph.nodes)}`.toLowerCase().includes(wanted),
  );
}

/** What stops the run is thrown; `warn` hears what it goes on despite. */
export const runPublishedWorkflow = (workflow: Workflow, warn: (text: string) => void) =>
  whileSending(async () => {
    const { nodes } = workflow.graph;
    if (nodes.length === 0) throw new Error('실행할 노드가 없는 워크플로우입니다.');
    if (!(await confirmRun(workflow, `'${workflow.name}' 실행`))) return;
    const runId = newRunId();
    const folder = await workflowFolder(workflow, warn);
    const run = await createRun(runId, { wf: workflow.id, folder, graph: { nodes } });
    if (!run) throw new Error('실행 상태를 저장하지 못했습니다. 네트워크를 확인하고 다시 시도해주세요.');
    await openFirstStep(workflow, runId, run);
  });
