/**
 * The current round: the run on the service that holds what its nodes have made. Whenever the canvas changes, and before
 * the round is used, it takes what other windows have told the round, and the round is then made equal to it.
 *
 * What a node makes is filed under the round in which it was made. An earlier round is therefore only ever read, and so
 * is a run that the tools walk from step to step: before the first write, a copy takes its place.
 */
import { studioApi, type Workflow } from '../../../lib/api/index.ts';
import { tellHost } from '../../../lib/host/messages.ts';
import { mergeChats, saveNodeChat } from '../../../lib/runs/chats.ts';
import { newRunId } from '../../../lib/runs/ids.ts';
import { isNumbered, withNumber } from '../../../lib/runs/marks.ts';
import type { RunMirror } from '../../../lib/runs/mirrors.ts';
import { valueAt } from '../../../lib/runs/references.ts';
import {
  changeRun,
  createRun,
  dropRunOutputs,
  fetchRun,
  listRuns,
  readRun,
  setRunGraph,
} from '../../../lib/runs/run-store.ts';
import { workflowFolder } from '../../../lib/runs/start.ts';
import { changeWorkflow } from '../../../lib/runs/told.ts';
import { wordingOf } from '../rules/layout.ts';
import { importValues } from '../rules/nodes.ts';
import { hasNewResults, only, type Results } from '../rules/results.ts';
import { type CanvasState, findNode, get, set } from './store.ts';
import { takeRound, takeStored } from './telling.ts';

interface Round {
  id: string;
  wf: string;
  /** The tools walk it from step to step. */
  isWalked: boolean;
  /** Unknown until the service was asked. */
  earlier?: boolean;
  /** The canvas to which it is equal, as JSON. */
  written: string;
}

const DROP_FAILED = '옛 결과를 실행 기록에서 지우지 못했습니다 — 네트워크 확인 후 다시 수정해주세요.';
const NOT_STORED = '실행 상태를 저장하지 못했습니다 — 네트워크를 확인하고 다시 시도해주세요.';

let current: Round | undefined;
let queue: Promise<unknown> = Promise.resolve();

function inOrder<Result>(task: () => Promise<Result>): Promise<Result> {
  const result = queue.then(task);
  queue = result.catch(() => {});
  return result;
}

const canvasAsJson = ({ nodes, outputs }: Pick<CanvasState, 'nodes' | 'outputs'> = get()) =>
  JSON.stringify([nodes, outputs]);

/** For a round whose nodes the page shows. Of their results it may have more than the round. */
export function enterRound(id: string, { wf, mode, outputs }: RunMirror): void {
  const written = hasNewResults(get().outputs, outputs) ? '' : canvasAsJson();
  current = { id, wf, isWalked: mode !== 'canvas', written };
  if (!isOwnRound(id)) setOwnRound('');
  set({ roundId: id });
}

export function leaveRound(): void {
  current = undefined;
  set({ roundId: '' });
}

async function isEarlier(round: Round): Promise<boolean> {
  if (round.earlier !== undefined) return round.earlier;
  const rounds = await listRuns(round.wf);
  if (!rounds)
    throw new Error('회차 목록을 확인하지 못해 실행을 멈췄습니다 — 네트워크 확인 후 다시 시도해주세요.');
  round.earlier = rounds.findIndex(({ id }) => id === round.id) > 0;
  return round.earlier;
}

export const showsEarlierRound = async () => current !== undefined && isEarlier(current);

const OWN_ROUND = 'qd_round';

/** Whether this tab has gone on from there. What its nodes were told since is in the workflow, which then counts more. */
export function isOwnRound(roundId: string): boolean {
  try {
    return sessionStorage.getItem(OWN_ROUND) === roundId;
  } catch {
    return false;
  }
}

function setOwnRound(roundId: string): void {
  try {
    sessionStorage.setItem(OWN_ROUND, roundId);
  } catch {
    // The address then names a round as any other.
  }
}

/**
 * The address follows what the page shows, so that a reload and the way back lead there: what the workflow has, or will
 * be told. Each visit makes a round, unless the address named one.
 */
export function keepPlace(wf: string): void {
  const { roundId } = get();
  setOwnRound(roundId);
  const runId = new URLSearchParams(location.search).has('rid') ? roundId : '';
  if (tellHost({ type: 'qd:place', wf, runId })) return;
  const query = new URLSearchParams({ embed: '1', wf, ...(runId && { rid: runId }) });
  history.replaceState(null, '', `?${query}`);
}

const isReadOnly = async (round: Round) => round.isWalked || isEarlier(round);

/** Puts a copy in the place of a round that is only read, and gives that. */
async function protect(round: Round): Promise<RunMirror | undefined> {
  if (!(await isReadOnly(round))) return undefined;
  const id = newRunId();
  const earlier = await fetchRun(round.id);
  const copy = earlier && (await createRun(id, { ...earlier, mode: 'canvas' }));
  if (!copy)
    throw new Error(
      '새 회차를 만들지 못했습니다 — 지난 회차를 보호하려고 실행을 멈췄어요. 네트워크를 확인한 뒤 다시 실행해주세요.',
    );
  Object.assign(round, { id, isWalked: false, earlier: false });
  if (round === current)
    set({ roundId: id, info: '지난 회차는 그대로 두고, 그 결과를 이어받은 새 회차로 실행합니다.' });
  return copy;
}

/** Before marks leave the page. What the library has by now was made for the nodes as they were before. */
export async function numberMarks(): Promise<void> {
  const marks = get()
    .nodes.filter((node) => !isNumbered(node))
    .map(({ since }) => since);
  if (marks.length === 0) return;
  const [newest] = await studioApi.listGenerations({ limit: 1 });
  set(({ nodes }) => ({
    nodes: nodes.map((node) => (marks.includes(node.since) ? withNumber(node, newest?.id ?? 0) : node)),
  }));
}

function whyNotWritten(ids: readonly string[]): string {
  const imported = ids.filter((id) => importValues(get().nodes)[id]);
  return imported.length > 0
    ? `가져오기 값(${imported.join(', ')})을 실행 기록에 남기지 못했습니다 — 잠시 후 다시 시도해주세요.`
    : `이전 결과(${ids[0]})를 이 회차에 반영하지 못했습니다 — 다시 시도해주세요.`;
}

async function writeValues(round: Round, run: RunMirror): Promise<void> {
  const { nodes, outputs } = get();
  const values = { ...only(outputs, (id) => findNode(id)), ...importValues(nodes) };
  const drop = Object.keys(run.outputs).filter((id) => !valueAt(values, id));
  const changed = only(values, (id) => valueAt(values, id) !== valueAt(run.outputs, id));
  const ids = Object.keys(changed);
  if (!(await dropRunOutputs(round.id, drop))) throw new Error(DROP_FAILED);
  if (ids.length > 0 && !(await changeRun(round.id, studioApi.updateRunOutputs(round.id, changed, null))))
    throw new Error(whyNotWritten(ids));
  for (const id of Object.keys(mergeChats(run, {})))
    if (!valueAt(values, id) && !(await saveNodeChat(round.id, id, []))) throw new Error(DROP_FAILED);
}

/** With `known`, the round as it was just read, it is about to be used. Throws what could not be written. */
const makeEqual = (round: Round, known?: RunMirror) =>
  changeWorkflow(round.wf, async () => {
    await numberMarks();
    const isWritten = canvasAsJson() === round.written;
    // Looking at such a round, and pushing its cards about, is no reason for a copy.
    const isEdited = wordingOf(get().nodes) !== wordingOf(get().untouched);
    if (!known && (isWritten || (!isEdited && (await isReadOnly(round))))) return;
    const run = known ?? (await protect(round)) ?? (await readRun(round.id));
    if (!run || round !== current) return;
    if (get().savedWorkflow?.builtin) takeRound(run);
    const { nodes, outputs } = get();
    await writeValues(round, run);
    if (!isWritten && !(await setRunGraph(round.id, nodes))) throw new Error(NOT_STORED);
    round.written = canvasAsJson({ nodes, outputs });
  });

/** False when that should be tried again. */
export const writeRound = () =>
  inOrder(async () => {
    if (current) await makeEqual(current);
    return true;
  }).catch(({ message }) => {
    if (message === DROP_FAILED) set({ error: message });
    return false;
  });

/** The values of the page, and those saved with the workflow that it lacks and no edit has cleared since. */
function knownValues({ graph, outputs = {} }: Workflow): Results['outputs'] {
  const own = get().outputs;
  const isUntouched = (id: string) =>
    findNode(id)?.since === graph.nodes.find((node) => node.id === id)?.since;
  const lacking = only(outputs, (id) => !valueAt(own, id) && isUntouched(id));
  return only({ ...own, ...lacking }, (id) => findNode(id));
}

async function continueRound(round: Round, run: RunMirror, workflow: Workflow): Promise<void> {
  // Another window may have begun a newer round.
  round.earlier = undefined;
  const copy = await protect(round);
  if (!copy) set({ outputs: knownValues(workflow) });
  await makeEqual(round, copy ?? run);
}

/** A new run of the nodes on the canvas. It is not yet the current round. */
export async function createRound(workflow: Workflow, outputs: Results['outputs'], mode = '') {
  const id = newRunId();
  const folder = await workflowFolder(workflow, (error) => set({ error }));
  await numberMarks();
  const { nodes } = get();
  const graph = { inputs: workflow.graph.inputs ?? [], nodes };
  const run = await createRun(id, { wf: workflow.id, mode, folder, graph, outputs });
  if (!run) throw new Error(NOT_STORED);
  return { id, run };
}

async function beginRound(workflow: Workflow): Promise<void> {
  const outputs = { ...knownValues(workflow), ...importValues(get().nodes) };
  const { id, run } = await createRound(workflow, outputs, 'canvas');
  if (run.truncated)
    set({
      error: `일부 결과가 너무 커서 실행 기록에 실리지 않았습니다: ${run.truncated.join(', ')} — 그 노드를 참조하는 실행은 막힙니다.`,
    });
  set({ outputs });
  enterRound(id, run);
}

/** The id of a round that may be written into and holds what the page shows. Throws why there is none. */
export const ensureRound = () =>
  inOrder(async () => {
    const workflow = get().savedWorkflow;
    if (!workflow) throw new Error('워크플로우가 없어 실행 기록을 만들지 못했습니다.');
    const round = current;
    const run = round && (await fetchRun(round.id));
    await (round && run?.wf === workflow.id ? continueRound(round, run, workflow) : beginRound(workflow));
    keepPlace(workflow.id);
    return get().roundId;
  });

/** Takes what other windows have made of the workflow. */
export async function readNews(): Promise<void> {
  const { savedWorkflow: saved, roundId } = get();
  if (saved?.builtin) {
    const run = await fetchRun(roundId);
    if (run && get().roundId === roundId) takeRound(run);
  } else if (saved) {
    await studioApi.getWorkflow(saved.id).then(takeStored, () => {}); // the next focus asks again
  }
}
