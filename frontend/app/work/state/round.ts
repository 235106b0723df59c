/**
 * The current round: the run on the service that holds the values of the nodes.
 *
 *   page ── a value changes ──▶ unsent ── in order, again after a failure ──▶ round
 *   page ◀── only values that the page hasn't changed since the read began ── round
 *
 * What a node makes is filed under the round in which it was made. An earlier round is therefore only ever read, and so
 * is a run that the tools walk from step to step: before the first write, a copy takes its place.
 */
import { type NodeChat, studioApi, type Workflow } from '../../../lib/api/index.ts';
import { tellPlace } from '../../../lib/host/messages.ts';
import { isCutFrom, mergeChats, saveNodeChat } from '../../../lib/runs/chats.ts';
import { newRunId } from '../../../lib/runs/ids.ts';
import type { Told } from '../../../lib/runs/kept.ts';
import { isNumbered, isSameIn, withNumber } from '../../../lib/runs/marks.ts';
import { type RunMirror, readRunMirror } from '../../../lib/runs/mirrors.ts';
import { valueAt } from '../../../lib/runs/references.ts';
import {
  createRun,
  dropRunOutputs,
  fetchRun,
  followRun,
  listRuns,
  setRunGraph,
  setRunOutput,
} from '../../../lib/runs/run-store.ts';
import { workflowFolder } from '../../../lib/runs/start.ts';
import { contentOf } from '../rules/layout.ts';
import { type CanvasNode, importValues, isImport } from '../rules/nodes.ts';
import { only, type Results } from '../rules/results.ts';
import { findNode, get, set } from './store.ts';

interface Round {
  id: string;
  wf: string;
  /** The tools walk it from step to step. */
  isWalked: boolean;
  /** Unknown until the service was asked. */
  earlier?: boolean;
  /** The nodes that it may hold a value of. */
  held: Set<string>;
  /** The nodes that it may hold a chat of. */
  talked: Set<string>;
  /** Null drops a value. */
  unsent: Map<string, string | null>;
  /** When each node's last change reached it, by `clock`. */
  sentAt: Map<string, number>;
  /** The node list that it last accepted, as JSON. */
  graph: string;
  seenChats: Record<string, number>;
}

const DROP_FAILED = '옛 결과를 실행 기록에서 지우지 못했습니다 — 네트워크 확인 후 다시 수정해주세요.';

let current: Round | undefined;
let clock = 0;
let queue: Promise<unknown> = Promise.resolve();

function inOrder<Result>(task: () => Promise<Result>): Promise<Result> {
  const result = queue.then(task);
  queue = result.catch(() => {});
  return result;
}

export const roundWritten = () => queue;

const talkedIn = (run: RunMirror) => Object.keys(mergeChats(run, {}));

/**
 * `shown` is what the page has of the round: its own nodes need not be sent to it again, and of its results those that it
 * was never told go with the next change.
 */
export function enterRound(
  id: string,
  run: RunMirror,
  shown: { nodes?: CanvasNode[]; outputs?: Results['outputs'] } = {},
): void {
  const { nodes = run.graph.nodes, outputs = {} } = shown;
  const untold = Object.keys(outputs).filter((one) => valueAt(outputs, one) !== valueAt(run.outputs, one));
  current = {
    id,
    wf: run.wf,
    isWalked: run.mode !== 'canvas',
    held: new Set(Object.keys(run.outputs)),
    talked: new Set(talkedIn(run)),
    unsent: new Map(untold.map((one) => [one, valueAt(outputs, one)])),
    sentAt: new Map(),
    graph: JSON.stringify(nodes),
    seenChats: {},
  };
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

/** The page shows what the workflow has, or will be told. Each visit makes a round, unless the address named one. */
export function keepPlace(workflowId: string): void {
  const { roundId } = get();
  setOwnRound(roundId);
  tellPlace(workflowId, new URLSearchParams(location.search).has('rid') ? roundId : '');
}

const isReadOnly = async (round: Round) => round.isWalked || isEarlier(round);

/** Puts a copy in the place of a round that is only read; tells whether it had to. */
async function protect(round: Round): Promise<boolean> {
  if (!(await isReadOnly(round))) return false;
  const id = newRunId();
  const earlier = await fetchRun(round.id);
  const copy = earlier && (await createRun(id, { ...earlier, mode: 'canvas' }));
  if (!copy)
    throw new Error(
      '새 회차를 만들지 못했습니다 — 지난 회차를 보호하려고 실행을 멈췄어요. 네트워크를 확인한 뒤 다시 실행해주세요.',
    );
  Object.assign(round, { id, isWalked: false, earlier: false, talked: new Set() });
  if (round === current)
    set({ roundId: id, info: '지난 회차는 그대로 두고, 그 결과를 이어받은 새 회차로 실행합니다.' });
  return true;
}

/** Gives the nodes whose value the round did not take whole. Throws when old values could not be dropped. */
async function sendUnsent(round: Round): Promise<string[]> {
  const changes = [...round.unsent];
  const cleared = changes.filter(([, value]) => value === null).map(([id]) => id);
  const drops = cleared.filter((id) => round.held.has(id));
  const isTalkedOf = (id: string) => round.talked.has(id);
  if (drops.length > 0 || cleared.some(isTalkedOf) || cleared.length < changes.length) await protect(round);
  if (!(await dropRunOutputs(round.id, drops))) throw new Error(DROP_FAILED);
  for (const id of cleared.filter(isTalkedOf)) {
    if (!(await saveNodeChat(round.id, id, []))) throw new Error(DROP_FAILED);
    round.talked.delete(id);
  }

  const refused: string[] = [];
  for (const [id, value] of changes) {
    if (value === null) round.held.delete(id);
    else {
      round.held.add(id);
      if (!(await setRunOutput(round.id, id, value))) refused.push(id);
    }
    // A value that was cut would be cut again.
    const isSettled = !refused.includes(id) || readRunMirror(round.id)?.truncated?.includes(id);
    if (isSettled && round.unsent.get(id) === value) round.unsent.delete(id);
    round.sentAt.set(id, ++clock);
  }
  return refused;
}

/** Tells the round what has become of these values on the page. False when it did not take one of them whole. */
export async function writeValues(values: Record<string, string | null>): Promise<boolean> {
  const round = current;
  if (!round) return true;
  for (const [id, value] of Object.entries(values)) round.unsent.set(id, value);
  try {
    const refused = await inOrder(() => sendUnsent(round));
    return !refused.some((id) => id in values);
  } catch {
    set({ error: DROP_FAILED });
    return false;
  }
}

/** These came onto the page from elsewhere: the round takes them before it is used again. */
export function noteValues(values: Results['outputs']): void {
  for (const id of Object.keys(values)) current?.unsent.set(id, valueAt(values, id) || null);
}

/** Whether the round took the result whole. One that a page before this one has begun gets it as well. */
export async function tellRound(
  roundId: string,
  node: Pick<CanvasNode, 'id' | 'since'>,
  { value, chat }: Told,
): Promise<boolean> {
  const { id } = node;
  if (roundId === get().roundId) {
    if (chat) writeChat(id, chat);
    return writeValues({ [id]: value });
  }
  const run = await fetchRun(roundId);
  if (run && isSameIn(run, node)) {
    await setRunOutput(roundId, id, value);
    if (chat) await saveNodeChat(roundId, id, chat);
  }
  return true;
}

/** For a round that `ensureRound` has given. */
export function writeChat(nodeId: string, chat: NodeChat): void {
  const round = current;
  if (!round) return;
  inOrder(() => {
    round.talked.add(nodeId);
    return saveNodeChat(round.id, nodeId, chat);
  });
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

/** Makes the round's graph equal to the canvas; false when that should be tried again. */
export const writeGraph = () =>
  inOrder(async () => {
    const round = current;
    if (!round) return true;
    await numberMarks();
    const { nodes, untouched } = get();
    const graph = JSON.stringify(nodes);
    if (nodes.length === 0 || graph === round.graph) return true;
    // Looking at such a round, and pushing its cards about, is no reason for a copy.
    const isEdited = contentOf(nodes, { places: false }) !== contentOf(untouched, { places: false });
    if (!isEdited && (await isReadOnly(round))) return true;
    await protect(round);
    if (!(await setRunGraph(round.id, nodes))) return false;
    round.graph = graph;
    return true;
  }).catch(() => false);

async function pushImportValues(round: Round): Promise<void> {
  const values = Object.entries(importValues(get().nodes));
  const written = await Promise.all(values.map(([id, value]) => setRunOutput(round.id, id, value)));
  for (const [id] of values) round.held.add(id);
  const failed = values.filter((_, index) => !written[index]).map(([id]) => id);
  if (failed.length > 0)
    throw new Error(
      `가져오기 값(${failed.join(', ')})을 실행 기록에 남기지 못했습니다 — 잠시 후 다시 시도해주세요.`,
    );
}

/** The values of the page, over those saved with the workflow that no edit has cleared since. */
function knownValues({ graph, outputs = {} }: Workflow): Results['outputs'] {
  const isUntouched = (id: string) =>
    findNode(id)?.since === graph.nodes.find((node) => node.id === id)?.since;
  return only({ ...only(outputs, isUntouched), ...get().outputs }, (id) => findNode(id));
}

async function continueRound(round: Round, run: RunMirror, workflow: Workflow): Promise<void> {
  // Another window may have begun a newer round.
  round.earlier = undefined;
  const values = (await protect(round)) ? get().outputs : knownValues(workflow);
  await pushImportValues(round);
  for (const id of Object.keys(run.outputs)) round.held.add(id);
  for (const { id } of get().nodes.filter((node) => !isImport(node))) {
    const value = valueAt(values, id);
    if (value && !valueAt(run.outputs, id) && !round.unsent.has(id)) round.unsent.set(id, value);
  }
  const [refused] = await sendUnsent(round);
  if (refused) throw new Error(`이전 결과(${refused})를 이 회차에 반영하지 못했습니다 — 다시 시도해주세요.`);
}

/** A new run of the nodes on the canvas. It is not yet the current round. */
export async function createRound(workflow: Workflow, outputs: Results['outputs'], mode = '') {
  const id = newRunId();
  const folder = await workflowFolder(workflow, (error) => set({ error }));
  await numberMarks();
  const { nodes } = get();
  const graph = { inputs: workflow.graph.inputs ?? [], nodes };
  const run = await createRun(id, { wf: workflow.id, mode, folder, graph, outputs });
  if (!run) throw new Error('실행 상태를 저장하지 못했습니다 — 네트워크를 확인하고 다시 시도해주세요.');
  return { id, run, nodes };
}

async function beginRound(workflow: Workflow): Promise<void> {
  const outputs = { ...knownValues(workflow), ...importValues(get().nodes) };
  const { id, run, nodes } = await createRound(workflow, outputs, 'canvas');
  if (run.truncated)
    set({
      error: `일부 결과가 너무 커서 실행 기록에 실리지 않았습니다: ${run.truncated.join(', ')} — 그 노드를 참조하는 실행은 막힙니다.`,
    });
  set({ outputs });
  enterRound(id, run, { nodes });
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

/** Lays what other windows write into the current round over the page. Gives what ends that. */
export const followRound = (roundId: string) =>
  followRun(roundId, async (reading) => {
    const round = current;
    const begun = ++clock;
    const run = await reading;
    if (!run || round !== current || round?.id !== roundId) return;
    round.earlier = undefined;
    for (const id of Object.keys(run.outputs)) round.held.add(id);
    for (const id of talkedIn(run)) round.talked.add(id);

    const isOpen = (id: string) =>
      findNode(id) && !round.unsent.has(id) && (round.sentAt.get(id) ?? 0) < begun;
    const fresh = mergeChats({ chats: only(run.chats, isOpen) }, round.seenChats);
    const { outputs, chats } = get();
    set({
      outputs: { ...outputs, ...only(run.outputs, isOpen) },
      chats: { ...chats, ...only(fresh, (id) => !isCutFrom(fresh[id] ?? [], chats[id] ?? [])) },
    });
  });
