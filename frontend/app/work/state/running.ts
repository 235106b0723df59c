/** The three ways to run: one node in the page, one node in its tool, and all of them from tool to tool. */
import {
  type NodeChat,
  type StartJob,
  studioApi,
  type Workflow,
  type WorkflowNode,
} from '../../../lib/api/index.ts';
import { transcriptPrompt } from '../../../lib/chat/transcript.ts';
import { openTool } from '../../../lib/host/messages.ts';
import { nameStepSession } from '../../../lib/library/titles.ts';
import { listWhole } from '../../../lib/library/whole.ts';
import { saveNodeChat } from '../../../lib/runs/chats.ts';
import { nodeSessionId } from '../../../lib/runs/ids.ts';
import { kindLabel } from '../../../lib/runs/labels.ts';
import { isMadeFor } from '../../../lib/runs/marks.ts';
import { placeOrder } from '../../../lib/runs/orders.ts';
import {
  cleanParams,
  fillTemplate,
  missingOutputs,
  type RunValues,
  startFrameOf,
} from '../../../lib/runs/references.ts';
import { fetchRun } from '../../../lib/runs/run-store.ts';
import { confirmRun, openFirstStep, openStep, refuseMissing } from '../../../lib/runs/start.ts';
import { stepOf } from '../../../lib/runs/steps.ts';
import { wordsOf } from '../rules/layout.ts';
import { ignoresLink } from '../rules/linking.ts';
import { modelIdOf, takesPrompt } from '../rules/models.ts';
import { idsOf, importValues, isBlank, isImport } from '../rules/nodes.ts';
import { chatOf } from '../rules/results.ts';
import { awaitOrder } from './awaiting.ts';
import { createRound, ensureRound, enterRound } from './round.ts';
import { savedForRun } from './saving.ts';
import { findNode, get, jobKey, select, sendWhileBusy, set, whileBusy } from './store.ts';

/** A saved node whose round holds all that it refers to. */
interface ReadyNode {
  workflow: Workflow;
  node: WorkflowNode;
  roundId: string;
  run: RunValues;
}

async function prepare(nodeId: string): Promise<ReadyNode | undefined> {
  const pressed = findNode(nodeId);
  const workflow = await savedForRun();
  if (!workflow) return undefined;
  const node = workflow.graph.nodes.find(({ id }) => id === nodeId);
  if (!node) throw new Error('저장되지 않은 노드입니다. 먼저 저장해주세요.');
  if (pressed && wordsOf(pressed) !== wordsOf(node))
    throw new Error(`다른 창에서 ${nodeId} 노드를 고쳤어요 — 확인한 뒤 다시 눌러주세요.`);
  const roundId = await ensureRound();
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

const questionFor = ({ node, run }: ReadyNode, followUp: string): NodeChat => [
  ...(followUp ? chatOf(node, get()) : []),
  { role: 'user', content: followUp || fillTemplate(node.prompt, run) },
];

function jobFor({ workflow, node, roundId, run }: ReadyNode, model: string, chat?: NodeChat): StartJob {
  const frame = startFrameOf(node, run);
  return {
    model_id: model,
    params: {
      ...cleanParams(node, run),
      prompt: chat ? transcriptPrompt(chat) : fillTemplate(node.prompt, run),
      ...(frame && { start_frame: frame }),
    },
    session_id: nodeSessionId(roundId, node.id),
    workflow_id: workflow.id,
  };
}

/** True when a result has arrived. With `followUp`, a text node's chat goes on. */
export const runNode = (nodeId: string, followUp = '') =>
  sendWhileBusy(async (onSent) => {
    const pressed = findNode(nodeId);
    if (!pressed || pressed.source || jobKey(pressed) in get().jobStates) return false;
    const ready = await prepare(nodeId);
    if (!ready) return false;
    const { node } = ready;
    const model = modelIdOf(node, get().models);
    if (!model) throw new Error(`${kindLabel(node.type)} 모델을 불러오지 못했습니다.`);
    if (!followUp)
      refuseNodes([node].filter(lacksPrompt), '노드의 프롬프트를 적어주세요 — 오른쪽 입력칸이 비어 있어요.');
    refuseIgnoredLinks([node]);
    set({ error: '', info: '' });
    nameStepSession(nodeSessionId(ready.roundId, nodeId), ready.workflow.name, nodeId);
    const { type, since, told } = node;
    const chat = type === 'text' ? questionFor(ready, followUp) : undefined;
    const made = { run: ready.roundId, id: nodeId, type, since, told, isTrial: false, ...(chat && { chat }) };
    const order = { ...placeOrder(jobFor(ready, model, chat), made), made };
    const hasResult = await awaitOrder(order, { onBegun: onSent });
    const words = followUp ? '답변을 받았습니다.' : `${nodeId} 노드 실행 완료`;
    if (hasResult) set(({ info }) => ({ dirty: true, info: info || words }));
    return hasResult;
  });

const SOURCE_HINTS = {
  asset: '가져오기 노드예요 — 내용은 오른쪽에서 고칩니다.',
  youtube: '유튜브 소스 노드예요 — 영상 URL/검색어를 오른쪽에서 넣습니다.',
};

/** Where a node's tool goes on: with what the round has of it, and with a chat wherever that was held. */
async function sessionToContinue(node: WorkflowNode, roundId: string): Promise<string | undefined> {
  const own = nodeSessionId(roundId, node.id);
  const items = await listWhole({ session_id: own }).catch(() => []);
  return items.some((item) => isMadeFor(node, item)) ? own : node.sid;
}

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
    const rsid = await sessionToContinue(node, roundId);
    // The tool takes a chat that has no session from the round.
    if (!rsid && chat.length > 0) await saveNodeChat(roundId, nodeId, chat);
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
  sendWhileBusy(async () => {
    const workflow = await savedForRun();
    if (!workflow) return;
    await checkNodes(workflow.graph.nodes);
    if (!(await confirmRun(workflow, '전체 실행'))) return;
    const outputs = importValues(get().nodes);
    const { id, run } = await createRound(workflow, outputs);
    if (run.truncated)
      throw new Error(
        `가져오기 값이 너무 커서 실리지 않았습니다: ${run.truncated.join(', ')} — 실행을 멈췄어요.`,
      );
    await openFirstStep(workflow, id, run);
    set({ outputs, states: {}, chats: {} });
    enterRound(id, run);
  });
