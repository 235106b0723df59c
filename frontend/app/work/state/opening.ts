/** What comes onto the canvas from the service: a workflow, one of its nodes, a round, or a second workflow. */
import { findUser } from '../../../lib/account/admission.ts';
import { type Generation, isFinal, reasonOf, studioApi, type Workflow } from '../../../lib/api/index.ts';
import { listWhole } from '../../../lib/library/whole.ts';
import { runTag } from '../../../lib/runs/ids.ts';
import { isSameIn } from '../../../lib/runs/marks.ts';
import type { RunMirror } from '../../../lib/runs/mirrors.ts';
import { type Order, openOrders } from '../../../lib/runs/orders.ts';
import { valueAt } from '../../../lib/runs/references.ts';
import { listRuns, readRun } from '../../../lib/runs/run-store.ts';
import { changeWorkflow, stampFor } from '../../../lib/runs/told.ts';
import { confirmDialog } from '../../../lib/ui/dialogs.ts';
import { autoLayout, contentOf, mergedNodes, originOf } from '../rules/layout.ts';
import { detached } from '../rules/links.ts';
import type { Models } from '../rules/models.ts';
import {
  type CanvasNode,
  DEFAULT_NAME,
  idsOf,
  NODE_TYPES,
  type Point,
  unsavedWorkflow,
} from '../rules/nodes.ts';
import { allDone, hasNewResults, only, roundResults, withEarlierTurns } from '../rules/results.ts';
import { awaitOrders } from './awaiting.ts';
import { appendNodes, showWorkflow } from './editing.ts';
import { enterRound, isOwnRound, keepPlace, readNews, writeRound } from './round.ts';
import { failWith, findNode, get, hasEditedNodes, hasLooseImport, jobKey, set, whileBusy } from './store.ts';

const MOST_AFTER_MERGE = 12;

async function loadModels(): Promise<Models> {
  const catalogs = await Promise.all(
    NODE_TYPES.map((type) => studioApi.listModels(type).catch(() => undefined)),
  );
  return Object.fromEntries(NODE_TYPES.map((type, index) => [type, catalogs[index]?.models ?? []]));
}

function openOneNode(source: Workflow, nodeId: string): void {
  const node = source.graph.nodes.find(({ id }) => id === nodeId);
  if (!node) throw new Error(`'${nodeId}' 노드를 찾지 못했습니다.`);
  const copy = { ...detached(node), from: originOf(source, nodeId) };
  showWorkflow(unsavedWorkflow(`${source.name} · ${nodeId}`, source.emoji, [copy]));
  set({ info: `'${source.name}' 의 ${nodeId} 노드만 열었습니다 — 저장하면 새 워크플로우가 됩니다.` });
}

interface ReadRound {
  id: string;
  run: RunMirror | null;
  items: Generation[];
}

async function readRound(id: string): Promise<ReadRound> {
  const [run, items] = await Promise.all([readRun(id), listWhole({ run: runTag(id) })]);
  return { id, run, items };
}

/** What a built-in workflow has made is only there, and what was made in a node's window and never sent. */
async function readNewestRound(workflowId: string): Promise<ReadRound | undefined> {
  const rounds = await listRuns(workflowId);
  if (!rounds) throw new Error('회차 목록을 확인하지 못했어요');
  return rounds[0] && readRound(rounds[0].id);
}

/**
 * Lays what a round has over what was saved when the user asked for that round, else under it. Only where the nodes
 * are still the same; gives the round if all of them are.
 */
function layIn({ id, run: found, items }: ReadRound, workflowId: string, isWanted: boolean) {
  const run = found?.wf === workflowId ? found : undefined;
  const { nodes, outputs, chats, states } = get();
  const isAsThen = (nodeId: string) => {
    const node = findNode(nodeId);
    return node && (!run || isSameIn(run, node));
  };
  const told = { outputs: only(run?.outputs ?? {}, isAsThen), chats: only(run?.chats ?? {}, isAsThen) };
  // What was still under way when its node was edited came after the edit, and is for the old node all the same.
  const graph = { nodes: nodes.filter((node) => isAsThen(node.id)) };
  const results = roundResults({ graph, ...told }, items);
  const isOpen = (nodeId: string) => isWanted || !valueAt(outputs, nodeId);
  const spoken = Object.entries(only(results.chats, isOpen)).map(([nodeId, chat]) => [
    nodeId,
    withEarlierTurns(chats[nodeId], chat),
  ]);
  const sessions = only(results.sessions, isOpen);
  const recovered = Object.keys(sessions).filter((nodeId) => states[nodeId] === 'stopped');
  set({
    nodes: nodes.map((node) =>
      node.type === 'text' && sessions[node.id] ? { ...node, sid: sessions[node.id] } : node,
    ),
    chats: { ...chats, ...Object.fromEntries(spoken) },
    states: { ...states, ...allDone(recovered) },
  });
  const values = only(results.outputs, isOpen);
  set({ outputs: { ...outputs, ...values } });
  const isWhole = run && Object.keys(run.outputs).every(isAsThen);
  return isWhole ? { id, run } : undefined;
}

/** Without a clear answer, the user can try again; a Canvas that opened without its results would have them paid for anew. */
function failToOpen(error: unknown): never {
  if (!isFinal(error)) set({ failure: reasonOf(error) });
  return failWith(
    '워크플로우를 열지 못했습니다 (삭제됐거나 권한이 없습니다). 이 창은 닫고 라이브러리·마켓에서 다시 열어주세요. ',
  )(error);
}

export const openFromUrl = (query = new URLSearchParams(location.search)) =>
  whileBusy(async () => {
    const user = query.get('embed') === '1' ? await findUser() : undefined;
    if (!user) return location.replace('/');
    // What another page brings home from here on may come too late for the workflow that is read now.
    const orders = openOrders();
    const [id, nodeId, roundId] = [query.get('wf'), query.get('node'), query.get('rid')];
    const [workflow, round] = await Promise.all([
      id ? studioApi.getWorkflow(id).catch(failToOpen) : undefined,
      id && !nodeId ? (roundId ? readRound(roundId) : readNewestRound(id)).catch(failToOpen) : undefined,
      loadModels().then((models) => set({ models })),
    ]).finally(() => set({ user }));
    if (!workflow) return;
    if (nodeId) return openOneNode(workflow, nodeId);
    const whole = showWithResults(workflow, round, orders, Boolean(roundId && !isOwnRound(roundId)));
    if (whole && roundId) enterRound(whole.id, whole.run);
  });

/** `orders` are from before the workflow was read. Gives the round if all of its nodes are as they were then. */
function showWithResults(
  workflow: Workflow,
  round: ReadRound | undefined,
  orders: readonly Order[],
  isWanted = false,
) {
  showWorkflow(workflow);
  const whole = round && layIn(round, workflow.id, isWanted);
  awaitOrders([...orders, ...openOrders()]);
  // A page that was left may still be telling a node what was chosen for it.
  void changeWorkflow(workflow.id, readNews);
  return whole;
}

/** On an empty canvas the workflow is opened; else its nodes join those that are there. */
export const mergeWorkflow = (workflowId: string, point?: Point) =>
  whileBusy(async () => {
    const orders = openOrders();
    const incoming = await studioApi
      .getWorkflow(workflowId)
      .catch(failWith('워크플로우를 불러오지 못했습니다: '));
    const { workflow, nodes } = get();
    if (incoming.graph.nodes.length === 0) throw new Error('가져올 노드가 없는 워크플로우입니다.');
    if (!workflow || nodes.length === 0) {
      showWithResults(incoming, await readNewestRound(incoming.id), orders);
      keepPlace(incoming.id);
      return set({ info: `'${incoming.name}' 워크플로우를 열었습니다.` });
    }
    const sum = nodes.length + incoming.graph.nodes.length;
    if (sum > MOST_AFTER_MERGE)
      throw new Error(`노드가 너무 많습니다 — 합치면 ${sum}개(최대 ${MOST_AFTER_MERGE}).`);
    appendNodes(mergedNodes(nodes, incoming, point));
    set({
      workflow: { ...workflow, name: DEFAULT_NAME },
      merged: true,
      info: `'${incoming.name}' 을(를) 합쳤습니다 — 저장할 때 새 이름을 받습니다.`,
    });
  });

const mayLoseEdits = () =>
  confirmDialog('저장하지 않은 노드 수정이 있어요. 다른 회차를 보면 그 수정은 사라집니다.', {
    okLabel: '회차 보기',
    danger: true,
  });

/** Shows a round with the nodes that it had. */
export const viewRound = (roundId: string) =>
  whileBusy(async () => {
    await writeRound();
    const { run, items } = await readRound(roundId);
    if (!run) throw new Error('그 회차의 기록을 찾지 못했습니다 (오래돼 정리됐을 수 있어요).');
    const {
      workflow,
      savedWorkflow: saved,
      nodes: shown,
      untouched,
      merged,
      dirty,
      selected,
      rounds,
    } = get();
    if (!workflow || !saved) return;
    const position = rounds.findIndex(({ id }) => id === roundId);
    const then = run.graph.nodes.length > 0 ? autoLayout(run) : shown;
    // What the user now chooses to see stays, whatever was asked for before and comes later to another round.
    const isAwaited = (node: CanvasNode) => position === 0 && jobKey(node) in get().jobStates;
    const nodes = then.map((node) => (isAwaited(node) ? node : { ...node, told: stampFor(node) }));
    const isAsShown = contentOf(nodes) === contentOf(shown);
    const losesEdits = !isAsShown && hasEditedNodes(get());
    if ((losesEdits || hasLooseImport(get())) && !(await mayLoseEdits())) return;

    const mergeIsUndone = merged && losesEdits;
    const name = mergeIsUndone ? saved.name : workflow.name;
    const results = roundResults({ ...run, graph: { nodes } }, items);
    const outputs = only(results.outputs, (id) => idsOf(nodes).includes(id));
    const isAsSaved = contentOf(nodes) === contentOf(autoLayout(saved));
    const hasUnsavedResults = dirty && hasNewResults(outputs, saved.outputs);
    set({
      workflow: { ...workflow, name },
      merged: merged && !mergeIsUndone,
      nodes,
      untouched: isAsShown ? untouched : nodes,
      selected: idsOf(nodes).includes(selected) ? selected : '',
      outputs,
      chats: results.chats,
      states: allDone(Object.keys(outputs)),
      dirty: !isAsSaved || name !== saved.name || hasUnsavedResults,
      info: `${position < 0 ? '이 ' : rounds.length - position}회차 결과를 보고 있습니다.`,
    });
    enterRound(roundId, run);
  });
