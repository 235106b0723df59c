/** Adding, changing, linking and deleting nodes. */
import type { NodeType, Workflow } from '../../../lib/api/index.ts';
import { newMark } from '../../../lib/runs/marks.ts';
import { autoLayout, placeForNew } from '../rules/layout.ts';
import { intoSlot, planLink, withModel } from '../rules/linking.ts';
import { downstreamOf, slotOf, stripReferences } from '../rules/links.ts';
import { modelIdOf } from '../rules/models.ts';
import {
  type CanvasNode,
  freeId,
  type ImageSlot,
  idsOf,
  NAME_LIMIT,
  type Point,
  SLOT_LABELS,
  type Slot,
  unsavedWorkflow,
} from '../rules/nodes.ts';
import { resultsOf, without } from '../rules/results.ts';
import { leaveRound } from './round.ts';
import { findNode, get, patchNode, select, set } from './store.ts';

/** Puts a workflow on the canvas in the place of whatever was there. */
export function showWorkflow(workflow: Workflow): void {
  const nodes = autoLayout(workflow);
  leaveRound();
  set({
    workflow,
    savedWorkflow: workflow.id ? workflow : undefined,
    nodes,
    untouched: nodes,
    openedName: workflow.name,
    selected: nodes[0]?.id ?? '',
    ...resultsOf(workflow),
    jobStates: {},
    advancedOff: [],
    questions: {},
    dirty: !workflow.id,
    merged: false,
    copyOf: '',
    error: '',
    info: '',
  });
}

export const newWorkflow = () => showWorkflow(unsavedWorkflow());

export function renameWorkflow(text: string): void {
  const { workflow } = get();
  const name = text.trim().slice(0, NAME_LIMIT);
  if (workflow && name && name !== workflow.name)
    set({ workflow: { ...workflow, name }, dirty: true, info: '' });
}

/** The round follows. */
export function clearResults(ids: readonly string[]): void {
  const since = newMark();
  set(({ nodes, outputs, chats }) => ({
    nodes: nodes.map((node) =>
      ids.includes(node.id) ? { ...node, since, sid: undefined, told: undefined } : node,
    ),
    outputs: without(outputs, ids),
    chats: without(chats, ids),
  }));
}

/** Ids return: nothing of a node may be left for the next of its name. */
function forget(ids: readonly string[]): void {
  set(({ states, advancedOff, questions }) => ({
    states: without(states, ids),
    questions: without(questions, ids),
    advancedOff: advancedOff.filter((id) => !ids.includes(id)),
  }));
}

export function appendNodes(added: readonly CanvasNode[]): void {
  set(({ nodes }) => ({ nodes: [...nodes, ...added], dirty: true, info: '' }));
  forget(idsOf(added));
  clearResults(idsOf(added));
}

/** Starts a workflow when none is open. Gives the new node's id. */
export function addNode(type: NodeType, point?: Point, asImport = false): string {
  if (!get().workflow) newWorkflow();
  const { nodes, models } = get();
  const id = freeId(idsOf(nodes));
  const model = modelIdOf({ type }, models);
  const kind = asImport ? ({ source: 'asset', value: '' } as const) : model && { model };
  appendNodes([{ id, type, prompt: '', ...kind, ...placeForNew(nodes, point) }]);
  select(id);
  return id;
}

/** What was made of the old node no longer counts: neither its own result nor those that used it. */
export function updateNode(id: string, changes: Partial<CanvasNode>): void {
  patchNode(id, changes);
  clearResults(downstreamOf(get().nodes, id));
  set({ info: '' });
}

export function chooseModel(id: string, model: string | undefined): void {
  const node = findNode(id);
  if (!node) return;
  const { changes, moved } = withModel(node, model, get().models);
  updateNode(id, changes);
  if (moved.length > 0) set({ info: movedTo(id, moved) });
}

export function deleteNode(id: string): void {
  const { nodes } = get();
  set({
    nodes: nodes.filter((node) => node.id !== id).map((node) => stripReferences(node, id)),
    selected: '',
    linkFrom: '',
    linkMenu: undefined,
    dirty: true,
  });
  forget([id]);
  clearResults(downstreamOf(nodes, id));
}

export function linkNodes(sourceId: string, targetId: string, slot?: Slot): void {
  const { changes, info, error, showTarget } = planLink(get().nodes, get().models, sourceId, targetId, slot);
  if (changes || showTarget) select(targetId);
  if (error) set({ error });
  if (!changes) return;
  // A text that joins the prompt leaves the results as they are.
  (changes.params ? updateNode : patchNode)(targetId, changes);
  set({ error: '', ...(info && { info }) });
}

const movedTo = (id: string, slots: readonly ImageSlot[]) =>
  `${id} 의 ${[...new Set(slots)].map((slot) => SLOT_LABELS[slot]).join('·')} 자리로 옮겼어요.`;

export function moveLink(sourceId: string, targetId: string, slot: ImageSlot): void {
  const target = findNode(targetId);
  set({ linkMenu: undefined });
  if (!target || slotOf(target, sourceId) === slot) return;
  const stripped = stripReferences(target, sourceId);
  updateNode(targetId, { prompt: stripped.prompt, ...intoSlot(sourceId, stripped, slot) });
  set({ info: movedTo(targetId, [slot]) });
}

export function cutLink(sourceId: string, targetId: string): void {
  const target = findNode(targetId);
  if (target) patchNode(targetId, stripReferences(target, sourceId));
  set({ linkMenu: undefined });
}
