/** The three ways to run: one node in the page, one node in its tool, and all of them from tool to tool. */
import {
  type NodeChat,
  type NodeState,
  statusOf,
  studioApi,
  type Workflow,
  type WorkflowNode,
} from '../../../lib/api/index.ts';
import { transcriptPrompt } from '../../../lib/chat/transcript.ts';
import { openTool, tellHost } from '../../../lib/host/messages.ts';
import { nameStepSession } from '../../../lib/library/titles.ts';
import { nodeSessionId } from '../../../lib/runs/ids.ts';
import { keepResult } from '../../../lib/runs/kept.ts';
import { kindLabel } from '../../../lib/runs/labels.ts';
import { readRunMirror } from '../../../lib/runs/mirrors.ts';
import { carryOut, forgetOrder, placeOrder } from '../../../lib/runs/orders.ts';
import {
  cleanParams,
  fillTemplate,
  missingOutputs,
  type RunValues,
  startFrameOf,
} from '../../../lib/runs/references.ts';
import { fetchRun, runFolder } from '../../../lib/runs/run-store.ts';
import { confirmRun, openFirstStep, openStep, refuseMissing } from '../../../lib/runs/start.ts';
import { stepOf } from '../../../lib/runs/steps.ts';
import { ignoresLink } from '../rules/linking.ts';
import { modelIdOf, takesPrompt } from '../rules/models.ts';
import { idsOf, importValues, isBlank, isImport } from '../rules/nodes.ts';
import { chatOf, failureOf, resultOf } from '../rules/results.ts';
import {
  createRound,
  ensureRound,
  enterRound,
  roundWritten,
  writeChat,
  writeGraph,
  writeValues,
} from './round.ts';
import { savedForRun, takeStored } from './saving.ts';
import { recordSession, sessionToContinue } from './sessions.ts';
import { findNode, get, select, set, whileBusy } from './store.ts';

/** A saved node whose round holds all that it refers to. */
interface ReadyNode {
  workflow: Workflow;
  node: WorkflowNode;
  roundId: string;
  run: RunValues;
}

async function prepare(nodeId: string): Promise<ReadyNode | undefined> {
  const workflow = await savedForRun();
  if (!workflow) return undefined;
  const node = workflow.graph.nodes.find(({ id }) => id === nodeId);
  if (!node) throw new Error('저장되지 않은 노드입니다. 먼저 저장해주세요.');
  const roundId = await ensureRound();
  // Whoever finds the result there must see which node it was made for.
  await writeGraph();
  const run = (await fetchRun(roundId)) ?? {};
  refuseMissing(missingOutputs(node, run));
  return { workflow, node, roundId, run };
}

/** Names the nodes, if there are any, and shows the first. */
function refuseNodes(nodes: readonly WorkflowNode[], words: string): void {
  if (!nodes[0]) return;
  select(nodes[0].id);
  throw new Error(`${idsOf(nodes).join(', ')} ${words}`);
}

const lacksPrompt = (node: WorkflowNode) =>
  !node.source && takesPrompt(node, get().models) && isBlank(node.prompt);

const refuseIgnoredLinks = (nodes: readonly WorkflowNode[]) =>
  refuseNodes(
    nodes.filter((node) => ignoresLink(node, get().models)),
    '노드의 모델이 받지 못하는 연결이 있어요 — 모델을 바꾸거나 그 연결을 끊어주세요.',
  );

const setState = (id: string, state: NodeState) =>
  set(({ states }) => ({ states: { ...states, [id]: state }, dirty: true }));

async function fileSession(session: string, roundId: string): Promise<void> {
  const folder = await runFolder(roundId);
  if (folder === undefined) return;
  studioApi
    .moveSessionToFolder(session, folder)
    .catch(() => set({ info: '결과는 라이브러리 받은함에 저장됐습니다(폴더 이동 실패).' }));
}

/** Whether there was a result. */
async function generate(
  { workflow, node, roundId, run }: ReadyNode,
  model: string,
  followUp: string,
): Promise<boolean> {
  const isChat = node.type === 'text';
  const prompt = fillTemplate(node.prompt, run);
  const messages: NodeChat = [
    ...(followUp ? chatOf(node, get()) : []),
    { role: 'user', content: followUp || prompt },
  ];
  const frame = startFrameOf(node, run);
  const params = {
    ...cleanParams(node, run),
    prompt: isChat ? transcriptPrompt(messages) : prompt,
    ...(frame && { start_frame: frame }),
  };
  const session = nodeSessionId(roundId, node.id);
  const made = { run: roundId, id: node.id, since: node.since, isTrial: false };
  const order = placeOrder({ model_id: model, params, session_id: session, workflow_id: workflow.id }, made);
  const { outputs } = await carryOut(order, (jobState) => set({ jobState }));
  const value = resultOf({ modality: node.type, outputs });
  if (!value) {
    forgetOrder(order);
    set({ error: '결과가 비어 있습니다.' });
    return false;
  }

  const chat: NodeChat | undefined = isChat
    ? [...messages, { role: 'assistant', content: value }]
    : undefined;
  if (chat) {
    recordSession(node.id, session);
    showChat(node.id, chat);
  }
  await showResult(node.id, value, {
    tooLarge:
      '결과가 너무 커서 실행 기록에 저장하지 못했습니다 — 새로고침하면 사라지고 다음 노드가 이 결과를 참조할 수 없습니다.',
    roundGone: '실행 기록이 사라져 결과를 저장하지 못했습니다(회차 정리·계정 전환) — 다시 실행해주세요.',
  });
  nameStepSession(session, workflow.name, node.id);
  setState(node.id, 'done');
  // What could not be kept is brought home by the next page.
  const isKept = await keepResult(workflow.id, node, { value, chat, sid: chat && session }).then(
    (stored) => {
      if (stored) takeStored(stored);
      return true;
    },
    () => false,
  );
  if (isKept) forgetOrder(order);
  set({ info: followUp ? '답변을 받았습니다.' : `${node.id} 노드 실행 완료` });
  await fileSession(session, roundId);
  return true;
}

export function showChat(nodeId: string, chat: NodeChat): void {
  set(({ chats }) => ({ chats: { ...chats, [nodeId]: chat } }));
  writeChat(nodeId, chat);
}

/** Nothing when only the line was lost: the value goes with the next change. */
async function whyRefused(nodeId: string, why: { tooLarge: string; roundGone: string }) {
  const { roundId } = get();
  if (readRunMirror(roundId)?.truncated?.includes(nodeId)) return why.tooLarge;
  const status = await studioApi.getWorkflowRun(roundId).then(() => 200, statusOf);
  return status === 404 || status === 403 ? why.roundGone : undefined;
}

/** The node shows the value even when the round doesn't take it; the error then says why. */
export async function showResult(
  nodeId: string,
  value: string,
  why: { tooLarge: string; roundGone: string },
) {
  set(({ outputs }) => ({ outputs: { ...outputs, [nodeId]: value }, dirty: true }));
  if (await writeValues({ [nodeId]: value })) return;
  const error = await whyRefused(nodeId, why);
  if (error) set({ error });
}

/** True when a result has arrived. With `followUp`, a text node's chat goes on. */
export const runNode = (nodeId: string, followUp = '') =>
  whileBusy(async () => {
    if (findNode(nodeId)?.source || nodeId in get().awaited) return false;
    const ready = await prepare(nodeId);
    if (!ready) return false;
    const { node } = ready;
    const model = modelIdOf(node, get().models);
    if (!model) throw new Error(`${kindLabel(node.type)} 모델을 불러오지 못했습니다.`);
    if (!followUp)
      refuseNodes([node].filter(lacksPrompt), '노드의 프롬프트를 적어주세요 — 오른쪽 입력칸이 비어 있어요.');
    refuseIgnoredLinks([node]);
    set({ error: '', info: '', runningNode: nodeId });
    try {
      return await generate(ready, model, followUp);
    } catch (error) {
      const [state, words] = failureOf(error);
      setState(nodeId, state);
      throw new Error(words);
    } finally {
      tellHost({ type: 'qd:credit' });
    }
  });

const SOURCE_HINTS = {
  asset: '가져오기 노드예요 — 내용은 오른쪽에서 고칩니다.',
  youtube: '유튜브 소스 노드예요 — 영상 URL/검색어를 오른쪽에서 넣습니다.',
};

export const openNodeWindow = (nodeId: string) =>
  whileBusy(async () => {
    const source = findNode(nodeId)?.source;
    if (source) {
      select(nodeId);
      set({ info: SOURCE_HINTS[source] });
      return;
    }
    const ready = await prepare(nodeId);
    if (!ready) return;
    const { workflow, node, roundId, run } = ready;
    const isChat = node.type === 'text';
    const step = stepOf(node, workflow.graph.nodes.indexOf(node), run);
    const place = { wf: workflow.id, runId: roundId };
    const chat = isChat ? chatOf(node, get()) : [];
    const rsid = await sessionToContinue(nodeId, roundId);
    // The tool takes a chat that has no session from the round.
    if (!rsid && chat.length > 0) writeChat(nodeId, chat);
    // The tool takes this page's place: what has not been written by then never is.
    await roundWritten();
    if (rsid) {
      const words = isChat
        ? '대화를 창으로 열었습니다.'
        : '작업을 창으로 열었습니다 — 이어서 고칠 수 있어요.';
      set({ error: '', info: `${nodeId} 노드의 ${words}` });
      openTool({ app: node.type, rsid, step: step.index, ...place });
    } else {
      refuseIgnoredLinks([node]);
      const words = isChat ? '창에서 시작했습니다.' : '창으로 열었습니다. 옵션을 확인하고 실행하세요.';
      set({ error: '', info: `${nodeId} 노드를 ${words}` });
      const run = isChat && chat.length === 0;
      openStep({ ...step, prompt: step.prompt.slice(0, 2000) }, { ...place, run });
    }
  });

async function checkNodes(nodes: readonly WorkflowNode[]): Promise<void> {
  if (nodes.every(isImport))
    throw new Error('실행할 노드가 없습니다 — 가져오기 노드만 있으면 만들 것이 없어요.');
  refuseNodes(
    nodes.filter(({ source, value }) => source && isBlank(value)),
    '가져오기 노드가 비어 있어요 — 내용을 채운 뒤 실행해주세요.',
  );
  if (nodes.some(({ source }) => source === 'youtube')) {
    const { enabled } = await studioApi.youtubeEnabled().catch(() => ({ enabled: true }));
    if (!enabled)
      throw new Error(
        '유튜브 데이터 수집이 설정되지 않았어요 — 관리자에게 YouTube API 키 설정을 요청해주세요.',
      );
  }
  refuseNodes(nodes.filter(lacksPrompt), '노드의 프롬프트가 비어 있어요 — 적은 뒤 실행해주세요.');
  refuseIgnoredLinks(nodes);
}

export const runAll = () =>
  whileBusy(async () => {
    const workflow = await savedForRun();
    if (!workflow) return;
    await checkNodes(workflow.graph.nodes);
    if (!(await confirmRun(workflow, '전체 실행'))) return;
    await roundWritten();
    const outputs = importValues(get().nodes);
    const { id, run, nodes } = await createRound(workflow, outputs);
    if (run.truncated)
      throw new Error(
        `가져오기 값이 너무 커서 실리지 않았습니다: ${run.truncated.join(', ')} — 실행을 멈췄어요.`,
      );
    set({ outputs, states: {}, chats: {} });
    enterRound(id, run, { nodes });
    await openFirstStep(workflow, id, run);
  });
