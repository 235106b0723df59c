/** Bringing in what exists already: files, texts and library results. It costs no credits. */
import { type Generation, type NodeType, reasonOf, studioApi } from '../../../lib/api/index.ts';
import { chooseFiles, readText } from '../../../lib/base/files.ts';
import type { GenDragData } from '../../../lib/library/drag.ts';
import { listWhole } from '../../../lib/library/whole.ts';
import { isNodeType, kindLabel } from '../../../lib/runs/labels.ts';
import { resultOf, stampFor, tell } from '../../../lib/runs/told.ts';
import { downstreamOf } from '../rules/links.ts';
import { IMPORT_TEXT_LIMIT, isImport, type Point } from '../rules/nodes.ts';
import { transcriptToChat } from '../rules/results.ts';
import { whyRefused } from './awaiting.ts';
import { addNode, clearResults, updateNode } from './editing.ts';
import { mergeWorkflow } from './opening.ts';
import { ensureRound, numberMarks } from './round.ts';
import { failWith, findNode, get, hasUnsavedWork, sendWhileBusy, set } from './store.ts';
import { takeStored, tellCard } from './telling.ts';

/** Where an imported value goes: into an import node, or into the composer that prepares one. */
export type PutValue = (value: string) => void;

export const intoNode =
  (id: string): PutValue =>
  (value) =>
    updateNode(id, { value });

export function putText(text: string, put: PutValue): void {
  put(text.slice(0, IMPORT_TEXT_LIMIT));
  const wasCut = text.length > IMPORT_TEXT_LIMIT;
  set({
    error: '',
    info: wasCut ? `글이 길어 앞 ${IMPORT_TEXT_LIMIT}자만 가져왔습니다.` : '글을 가져왔습니다.',
  });
}

export const setImportText = (id: string, text: string) => putText(text, intoNode(id));

export function addImportNode(type: NodeType, value: string, point?: Point): void {
  if (!value) {
    set({ error: '가져올 내용이 없습니다.' });
  } else if (type === 'text') {
    setImportText(addNode(type, point, true), value);
  } else {
    updateNode(addNode(type, point, true), { value });
    set({ info: '캔버스에 추가했습니다.' });
  }
}

/** The composer closes as soon as a card is pressed: what comes later gets its node at once. */
export const intoComposer =
  (type: NodeType): PutValue =>
  (value) => {
    const { addList } = get();
    if (addList?.asset && addList.type === type) set({ addValue: value });
    else addImportNode(type, value);
  };

const uploadForImport = (file: File, put: PutValue) =>
  sendWhileBusy(async () => {
    set({ info: '올리는 중…' });
    put(await studioApi.uploadFile(file).catch(failWith('업로드 실패: ')));
    set({ info: '파일을 올렸습니다.' });
  });

/** Lets the user choose a file of their own: a text is read, anything else uploaded. */
export async function importFile(type: NodeType, put: PutValue): Promise<void> {
  const [file] = await chooseFiles(type === 'text' ? '.txt,.md,text/plain' : 'image/*,video/*,audio/*');
  if (!file) return;
  if (type !== 'text') return uploadForImport(file, put);
  await readText(file).then(
    (text) => putText(text, put),
    (error) => set({ error: reasonOf(error) }),
  );
}

/** The item that a dragged tile showed, else its session's newest of that kind. */
async function draggedItem({ session_id = '', id, modality }: GenDragData): Promise<Generation | undefined> {
  const items = await listWhole({ session_id }).catch(failWith('라이브러리를 읽지 못했습니다: '));
  return items.find((item) => item.id === id) ?? items.findLast((item) => item.modality === modality);
}

const NOT_IN_LIBRARY = '라이브러리에서 그 결과를 찾지 못했습니다.';

async function importTextItem(tile: GenDragData, point: Point): Promise<void> {
  const item = tile.session_id ? await draggedItem(tile) : undefined;
  const text = tile.session_id ? item && resultOf(item) : tile.prompt;
  if (!text) throw new Error('가져올 글이 없습니다.');
  addImportNode('text', text, point);
}

async function importMediaItem(tile: GenDragData, type: NodeType, point: Point): Promise<void> {
  const item = tile.session_id ? await draggedItem(tile) : undefined;
  if (tile.session_id && !item) throw new Error(NOT_IN_LIBRARY);
  if (!item || !resultOf(item)) throw new Error('가져올 결과를 찾지 못했습니다.');
  addImportNode(type, resultOf(item), point);
}

const isGroup = ({ sessions = [] }: GenDragData) => sessions.length > 1;
const isWholeWorkflow = (tile: GenDragData) => isGroup(tile) || !tile.modality;

export function dropOnCanvas(tile: GenDragData, point: Point) {
  if (tile.wf && isWholeWorkflow(tile)) return mergeWorkflow(tile.wf, point);
  return sendWhileBusy(async () => {
    const { modality, model_id, wf } = tile;
    if (!isNodeType(modality)) throw new Error('이 종류는 아직 노드로 가져올 수 없어요.');
    const isText = modality === 'text' || (!wf && model_id === 'prompt_note');
    await (isText ? importTextItem(tile, point) : importMediaItem(tile, modality, point));
  });
}

function checkResult(item: Generation): string {
  if (!resultOf(item)) throw new Error('이 세션에는 가져올 결과가 없습니다.');
  return resultOf(item);
}

const NOT_IN_ROUND = {
  tooLarge: '가져온 결과가 너무 커서 실행 기록에 들어가지 않습니다 — 다음 노드가 참조할 수 없어요.',
  roundGone: '실행 기록이 사라졌습니다(회차 정리·계정 전환) — 다시 시도해주세요.',
};

async function takeResult(nodeId: string, item: Generation): Promise<void> {
  const value = checkResult(item);
  const { savedWorkflow } = get();
  // Another window may have given the node another mark since.
  if (savedWorkflow && !savedWorkflow.builtin) takeStored(await studioApi.getWorkflow(savedWorkflow.id));
  // A workflow that was never saved has no round: its first takes the page's values along.
  const run = savedWorkflow ? await ensureRound() : '';
  const before = findNode(nodeId);
  clearResults(downstreamOf(get().nodes, nodeId));
  set({ error: '', dirty: true });
  await numberMarks();
  const node = findNode(nodeId);
  if (!before || !node) return;
  const chat = item.modality === 'text' && transcriptToChat(item);
  const told = { value, at: stampFor(before), since: node.since, ...(chat && { chat }) };
  tellCard(node, told);
  const home =
    savedWorkflow && (await tell({ wf: savedWorkflow.id, run }, before, told).catch(() => undefined));
  if (home?.workflow) takeStored(home.workflow);
  // Whoever leaves with edits is asked; whoever has none would lose the result unasked.
  else if (savedWorkflow && !hasUnsavedWork(get()))
    throw new Error("가져온 결과를 아직 저장하지 못했습니다 — '저장'을 눌러주세요.");
  const error = home && whyRefused(home, nodeId, NOT_IN_ROUND);
  set(error ? { error } : { info: `${nodeId} 노드에 라이브러리 결과를 가져왔습니다.` });
}

/** Makes a library item the result of a generating node, without running anything. */
export const importResult = (nodeId: string, item: Generation) =>
  sendWhileBusy(() => takeResult(nodeId, item));

export const addNodeWithResult = (type: NodeType, item: Generation) =>
  sendWhileBusy(async () => {
    checkResult(item);
    await takeResult(addNode(type), item);
  });

const DROP_BESIDE = '워크플로우 실행이에요 — 노드 위가 아니라 빈 캔버스에 놓으면 그래프째 가져옵니다.';

export const dropResultOnNode = (nodeId: string, tile: GenDragData) =>
  sendWhileBusy(async () => {
    const node = findNode(nodeId);
    if (!node) return;
    if (tile.wf && !tile.modality) throw new Error(DROP_BESIDE);
    if (tile.modality !== node.type)
      throw new Error(`이 노드는 ${kindLabel(node.type)} 인데 ${kindLabel(tile.modality)} 결과예요.`);
    if (isGroup(tile))
      throw new Error(
        tile.wf
          ? DROP_BESIDE
          : '워크플로우 실행 묶음은 노드 하나로 가져올 수 없어요 — 펼쳐서 개별 결과를 끌어주세요.',
      );
    if (!tile.session_id) throw new Error('이 항목은 세션 정보가 없어 가져올 수 없습니다.');
    const item = await draggedItem(tile);
    if (!item) throw new Error(NOT_IN_LIBRARY);
    if (!isImport(node)) return takeResult(nodeId, item);
    // An import node shows and passes on its own value, never a result.
    if (node.type === 'text') return setImportText(nodeId, checkResult(item));
    updateNode(nodeId, { value: checkResult(item) });
    set({ info: `${nodeId} 노드에 라이브러리 결과를 가져왔습니다.` });
  });
