/** Walking a run from one generating node to the next. */
import { studioApi, type Workflow, type WorkflowNode } from '../api/index.ts';
import type { RunMirror } from './mirrors.ts';
import { cleanParams, fillTemplate, type RunValues, startFrameOf } from './references.ts';
import { commitStep } from './run-store.ts';

const PROMPT_LIMIT = 5000;

/** A generating node as its tool opens it. */
export interface RunStep {
  node: WorkflowNode;
  app: WorkflowNode['type'];
  model: string;
  prompt: string;
  frame: string;
  params: Record<string, unknown>;
  index: number;
}

export const stepOf = (node: WorkflowNode, index: number, run: RunValues): RunStep => ({
  node,
  app: node.type,
  model: node.model ?? '',
  prompt: fillTemplate(node.prompt, run).slice(0, PROMPT_LIMIT),
  frame: startFrameOf(node, run),
  params: cleanParams(node, run),
  index,
});

/** Commits the nodes that make nothing on the way. Null when none is left, or another page was faster. */
export async function nextStep(
  workflow: Pick<Workflow, 'graph'>,
  runId: string,
  run: RunMirror,
  index: number,
): Promise<RunStep | null> {
  const node = workflow.graph.nodes[index];
  if (!node) return null;
  if (!node.source) return stepOf(node, index, run);
  const given = node.value ?? '';
  const value = node.source === 'youtube' ? ((await studioApi.collectYoutube(given)).text ?? '') : given;
  const committed = await commitStep(runId, index, node.id, value);
  return committed ? nextStep(workflow, runId, committed, index + 1) : null;
}

/** True once for each key in this tab, so that loading a page again pays for nothing twice. */
export function claimAutorun(query: URLSearchParams): boolean {
  const key = query.get('rk') ?? '';
  if (query.get('run') !== '1' || !/^[a-z0-9]{1,16}$/.test(key)) return false;
  try {
    const isFirst = sessionStorage.getItem(`qd_autorun_${key}`) === null;
    sessionStorage.setItem(`qd_autorun_${key}`, '1');
    return isFirst;
  } catch {
    return false;
  }
}
