import { doubtOf, messageOf, studioApi, type Workflow, type WorkflowDraft } from '../../../lib/api/index.ts';
import { tellHost } from '../../../lib/host/messages.ts';
import { newMark } from '../../../lib/runs/marks.ts';
import { changeOrder, openOrders } from '../../../lib/runs/orders.ts';
import { workflowFolder } from '../../../lib/runs/start.ts';
import { changeWorkflow } from '../../../lib/runs/told.ts';
import { askDialog, confirmDialog } from '../../../lib/ui/dialogs.ts';
import { autoLayout, contentOf, storedNodes, wordingOf } from '../rules/layout.ts';
import { DEFAULT_NAME, idsOf, NAME_LIMIT } from '../rules/nodes.ts';
import { chatOf, valuesAfterSave } from '../rules/results.ts';
import { isOwnRound, keepPlace, leaveRound, numberMarks, showsEarlierRound } from './round.ts';
import { failWith, get, isOfRound, sendWhileBusy, set } from './store.ts';
import { takeStored } from './telling.ts';

/** Null when the user cancels. */
async function askName({ name, builtin }: Workflow): Promise<string | null> {
  const own = name === DEFAULT_NAME ? '' : name;
  const proposal = builtin ? `${name} (내 사본)`.slice(0, NAME_LIMIT) : own;
  const answer = await askDialog('', proposal, { title: '워크플로우 이름' });
  if (answer?.trim() === '') throw new Error('이름을 입력해주세요.');
  return answer?.trim().slice(0, NAME_LIMIT) ?? null;
}

/** Asks before nodes are replaced that the service has, and the page doesn't show. */
async function mayReplace(found: Workflow): Promise<boolean> {
  const clashes = takeStored(found);
  const isPast = isOfRound(get()) && wordingOf(found.graph.nodes) !== wordingOf(get().nodes);
  if (clashes.length === 0 && !isPast) return true;
  const why = isPast
    ? '지금 보이는 노드는 지난 회차의 것이에요.'
    : `다른 창에서도 이 워크플로우를 고쳐 저장했어요(${clashes.join(', ')}).`;
  return confirmDialog(`${why} 저장하면 저장된 워크플로우의 노드가 이 노드로 바뀌고, 되돌릴 수 없어요.`, {
    okLabel: '바꿔서 저장',
    danger: true,
  });
}

/** Nodes of an earlier round would else take what the library has got for them since then. */
async function renewMarks(): Promise<void> {
  if (isOwnRound(get().roundId) || !(await showsEarlierRound())) return;
  set(({ nodes }) => ({ nodes: nodes.map((node) => ({ ...node, since: newMark(), sid: undefined })) }));
}

function draftOf({ name, description, emoji, graph }: Workflow): WorkflowDraft {
  const { nodes, outputs, chats, states } = get();
  const spoken = nodes
    .filter(({ type }) => type === 'text')
    .map((node) => [node.id, chatOf(node, { outputs, chats })] as const)
    .filter(([, chat]) => chat.length > 0);
  return {
    name,
    description: description || '',
    emoji: emoji || '🧩',
    graph: { inputs: graph.inputs ?? [], nodes: storedNodes(nodes) },
    outputs,
    chats: { ...chats, ...Object.fromEntries(spoken) },
    states,
  };
}

/** What was changed on the page since the draft was made stays an edit. */
function showSaved(saved: Workflow, draft: WorkflowDraft): void {
  const { name, graph } = draft;
  set({
    savedWorkflow: { ...saved, graph },
    sentWording: undefined,
    untouched: autoLayout(draft),
    openedName: name,
    merged: false,
  });
  takeStored(saved);
  const { nodes, untouched, outputs, chats, selected } = get();
  set({
    outputs: valuesAfterSave(outputs, saved.outputs ?? {}),
    chats: { ...saved.chats, ...chats },
    dirty: contentOf(nodes) !== contentOf(untouched),
    selected: idsOf(nodes).includes(selected) ? selected : (nodes[0]?.id ?? ''),
  });
}

async function saveAnew(workflow: Workflow) {
  const draft = draftOf(workflow);
  const reply = await studioApi.upsertWorkflow(draft).catch((error) => {
    // The rail shows whether there is a new one all the same.
    tellHost({ type: 'qd:credit' });
    throw new Error(`저장 실패: ${messageOf(error, '연결 오류')}${doubtOf(error)}`);
  });
  return [draft, reply] as const;
}

/** With what other windows have saved while the user thought about the questions. */
const saveInPlace = (workflow: Workflow) =>
  changeWorkflow(workflow.id, async () => {
    takeStored(await studioApi.getWorkflow(workflow.id));
    const draft = draftOf(get().workflow ?? workflow);
    set({ sentWording: wordingOf(draft.graph.nodes) });
    return [draft, await studioApi.upsertWorkflow(draft, workflow.id)] as const;
  }).catch(failWith('저장 실패: '));

/** The workflow as the service now has it; nothing when the user would not name it, or not replace what was saved. */
async function save(): Promise<Workflow | undefined> {
  const { workflow: before, merged } = get();
  if (!before) return undefined;
  const isNew = !before.id || before.builtin || merged;
  if (!isNew && !(await mayReplace(await studioApi.getWorkflow(before.id).catch(failWith('저장 실패: ')))))
    return undefined;
  const { workflow: open = before } = get();
  const name = isNew || open.name === DEFAULT_NAME ? await askName(open) : open.name;
  if (name === null) return undefined;
  const workflow = { ...open, name };
  set({ workflow });

  await renewMarks();
  await numberMarks().catch(failWith('저장 실패: '));
  const [draft, reply] = await (isNew ? saveAnew(workflow) : saveInPlace(workflow));
  const { id } = reply;
  if (isNew) {
    leaveRound();
    set({ copyOf: open.id });
    for (const order of openOrders())
      if (order.made && order.workflow_id === open.id) changeOrder(order, { workflow_id: id });
  }
  tellHost({ type: 'qd:credit' });
  // It is saved, even when it can't be read back.
  const saved = await studioApi.getWorkflow(id).catch(() => ({ ...draft, id, builtin: false }));
  await workflowFolder(saved);
  showSaved(saved, draft);
  keepPlace(id);

  const results = Object.keys(saved.outputs ?? {}).length;
  const words = [
    isNew ? '내 워크플로우로 저장했습니다.' : '저장했습니다.',
    results > 0 && ` (결과 ${results}건 함께 저장)`,
    reply.detached > 0 && ` · 지운 노드의 결과 ${reply.detached}건은 일반 생성물로 옮겼습니다(지우지 않음)`,
    reply.truncated?.length && ` · ${reply.truncated.join(', ')} 노드의 결과가 길어 앞부분만 저장됐습니다`,
  ];
  set({ info: words.filter(Boolean).join('') });
  return saved;
}

export const saveWorkflow = async () => (await sendWhileBusy(save)) !== undefined;

/**
 * What runs is what the page shows, and what is saved: another window may have saved something else, which would get the
 * result. Nothing when the user would not save. A built-in workflow would ask for a name.
 */
export async function savedForRun(): Promise<Workflow | undefined> {
  const { dirty, savedWorkflow } = get();
  return savedWorkflow?.builtin && !dirty ? savedWorkflow : save();
}
