/** The page as one step of a workflow's run: it commits its result and opens the next step, or sends it to the Canvas. */
import { create } from 'zustand';
import {
  isFinal,
  messageOf,
  reasonOf,
  studioApi,
  type Workflow,
  type WorkflowNode,
} from '../../../lib/api/index.ts';
import { openTool, tellHost } from '../../../lib/host/messages.ts';
import { whileSending } from '../../../lib/host/sending.ts';
import { nameStepSession } from '../../../lib/library/titles.ts';
import { mergeChats } from '../../../lib/runs/chats.ts';
import { nodeSessionId, parseNodeSessionId, runOfTag } from '../../../lib/runs/ids.ts';
import { isSameIn } from '../../../lib/runs/marks.ts';
import type { RunMirror } from '../../../lib/runs/mirrors.ts';
import { valueAt } from '../../../lib/runs/references.ts';
import { commitStep, fetchRun, readRun } from '../../../lib/runs/run-store.ts';
import { openStep } from '../../../lib/runs/start.ts';
import { nextStep } from '../../../lib/runs/steps.ts';
import { stampFor, tell } from '../../../lib/runs/told.ts';
import { quotedPassages } from '../rules/answer.ts';
import type { PageRequest } from '../rules/request.ts';
import { newestOutput } from '../rules/results.ts';
import { change, isBusy, showError, workspace } from './workspace.ts';

export interface RunBinding {
  wf: string;
  runId: string;
  step: number;
  flow: Workflow;
  node: WorkflowNode;
  /** The Canvas drives the run: the page sends its result there, and commits no step. */
  canvas: boolean;
}

interface Bound {
  binding?: RunBinding;
  /** What the run holds for the node. */
  sent: string;
  seenChats: Record<string, number>;
  finished: boolean;
  committing: boolean;
  /** The last try failed, perhaps after its commit had arrived. */
  failed: boolean;
}

export const useBinding = create<Bound>(() => ({
  sent: '',
  seenChats: {},
  finished: false,
  committing: false,
  failed: false,
}));

const { getState: bound, setState: changeBound } = useBinding;

/** What the page makes is a trial until the user sends it. Of a chat, the last answer counts. */
const jobFor = (
  workflow_id: string,
  run: string,
  { id, since, told, type }: WorkflowNode,
  isTrial = type !== 'text',
) => ({ workflow_id, made: { run, id, type, since, told, isTrial } });

export function boundNode() {
  const { binding } = bound();
  return binding && jobFor(binding.wf, binding.runId, binding.node);
}

/**
 * A chat that was begun for a node goes on for it, also when it was opened from the list of chats: unless a later visit
 * has begun another one, which the node then names.
 */
export async function nodeOfChat(session: string) {
  const { run = '', node: id } = parseNodeSessionId(session) ?? {};
  const runId = runOfTag(run);
  const found = runId ? await fetchRun(runId) : null;
  const node = found?.graph.nodes.find((one) => one.id === id);
  if (!found || !node) return undefined;
  const flow = await studioApi.getWorkflow(found.wf).catch(() => undefined);
  const isNamed = flow?.builtin || flow?.graph.nodes.some((one) => one.id === id && one.sid === session);
  return jobFor(found.wf, runId, node, !isNamed);
}

export const boundSession = () => {
  const { binding } = bound();
  return binding ? stepSession(binding) : '';
};

/**
 * Nothing when the address names no step that its run has reached. One that is done already may only be looked at. Throws
 * when the service doesn't say: a step that ran without its bar would be paid for and lost.
 */
export async function judgeRunRequest({ query, tab }: PageRequest) {
  const [wf, runId, index] = [query.get('wf'), query.get('rid'), query.get('step') ?? ''];
  if (!wf || !runId || !/^\d+$/.test(index)) return undefined;
  const step = Number(index);
  const run = await readRun(runId);
  const canvas = run?.mode === 'canvas';
  if (run?.wf !== wf || !(canvas || run.done >= step)) return undefined;
  const flow = await studioApi.getWorkflow(wf).catch((error) => {
    if (!isFinal(error)) throw error;
    return undefined;
  });
  const node = flow?.graph.nodes[step];
  const isDone = !canvas && run.done > step;
  return flow && node?.type === tab
    ? { binding: { wf, runId, step, flow, node, canvas }, run, isDone }
    : undefined;
}

export const stepSession = ({ runId, node }: RunBinding) => nodeSessionId(runId, node.id);

/** From here on the page works under the step's session, whatever it was restored from. */
export function bind(binding: RunBinding): void {
  const { node, flow } = binding;
  const session = stepSession(binding);
  nameStepSession(session, flow.name, node.id);
  if (session !== workspace().session) change({ session, stored: [] });
  changeBound({ binding });
}

/** The chat that a run holds for the node, unless the caller has seen it. */
export const chatIn = (run: RunMirror, node: WorkflowNode, seen: Record<string, number> = {}) =>
  isSameIn(run, node) ? mergeChats(run, seen)[node.id] : undefined;

/** The node gets what the user has chosen for it by now. */
const choose = ({ wf, runId, node }: RunBinding, value: string) =>
  tell({ wf, run: runId }, node, { value, at: stampFor(node) });

function wholeResult(): string {
  const { tab, messages, results } = workspace();
  return (
    (tab === 'text'
      ? messages.findLast(({ role }) => role === 'assistant')?.content
      : newestOutput(results)) ?? ''
  );
}

/** Of an answer that quotes a prompt, only that prompt goes on. */
function stepResult(): string {
  const whole = wholeResult();
  return (workspace().tab === 'text' && quotedPassages(whole).at(-1)) || whole;
}

async function commit(
  value: string,
  failure: string,
  after: (binding: RunBinding, run: RunMirror | false) => unknown,
) {
  const { binding, committing, failed } = bound();
  if (!binding || committing || isBusy(workspace())) return;
  if (!value) return showError('이 단계의 결과가 아직 없습니다.');
  changeBound({ committing: true });
  try {
    await whileSending(async () => {
      const { runId, step, node } = binding;
      // After a failure here, a step that is committed already was committed by us.
      const run = (await commitStep(runId, step, node.id, value)) || (failed && (await ownRun(binding)));
      if (run) await choose(binding, value);
      showError('');
      await after(binding, run);
    });
    tellHost({ type: 'qd:passed' });
    changeBound({ committing: false, failed: false });
  } catch (error) {
    showError(`${failure}: ${messageOf(error, '연결 오류')} — 다시 시도해주세요.`);
    changeBound({ committing: false, failed: true });
  }
}

async function ownRun({ runId, step }: RunBinding): Promise<RunMirror> {
  const run = await fetchRun(runId);
  if (!run || run.done <= step) throw new Error();
  return run;
}

export const advanceRunStep = () =>
  commit(stepResult(), '다음 단계로 진행하지 못했습니다', async ({ wf, runId, flow }, run) => {
    if (!run) return showError('이미 다음 단계로 넘어간 실행입니다.');
    const next = await nextStep(flow, runId, run, run.done);
    if (next) openStep(next, { wf, runId });
  });

export const finishRun = () =>
  commit(wholeResult(), '완료를 기록하지 못했습니다', (_, run) =>
    run ? changeBound({ finished: true }) : showError('이미 완료된 실행입니다.'),
  );

async function send(binding: RunBinding, url: string | undefined): Promise<string> {
  const { wf, runId, node } = binding;
  const run = await fetchRun(runId);
  if (run?.wf !== wf || run.mode !== 'canvas')
    throw new Error('이 실행은 더 이상 유효하지 않습니다. Canvas 에서 노드를 다시 열어주세요.');
  if (url && !workspace().results.some(({ outputs }) => outputs.includes(url)))
    throw new Error('이 창의 결과가 아닙니다.');
  const value = url || stepResult();
  if (!value) throw new Error('이 노드의 결과가 아직 없습니다.');
  const { round } = (await choose(binding, value).catch(() => undefined)) ?? {};
  if (round && !isSameIn(round, node))
    throw new Error('그사이 노드를 고쳐서 보내지 못했습니다. Canvas 에서 노드를 다시 열어주세요.');
  if (valueAt(round?.outputs, node.id) !== value) throw new Error('Canvas 로 보내지 못했습니다.');
  return value;
}

/** Without an address, the newest result is sent. */
export async function sendResultToCanvas(url?: string): Promise<void> {
  const { binding } = bound();
  if (!binding || isBusy(workspace())) return;
  try {
    changeBound({ sent: await whileSending(() => send(binding, url)) });
    showError('');
  } catch (error) {
    showError(reasonOf(error));
  }
}

export function openInCanvas({ wf, runId }: RunBinding): void {
  if (!openTool({ app: 'canvas', wf, runId }))
    location.assign(`/work?embed=1&wf=${encodeURIComponent(wf)}&rid=${encodeURIComponent(runId)}`);
}
