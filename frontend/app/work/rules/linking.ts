/** What becomes of a node when another is linked into it, and of its links when it takes another model. */
import type { WorkflowNode } from '../../../lib/api/index.ts';
import { kindLabel } from '../../../lib/runs/labels.ts';
import { referenceTo, sourcesOf } from '../../../lib/runs/references.ts';
import { downstreamOf, isFilled, linkedTypes, linksIn, slotOf } from './links.ts';
import { inputSlots, type Models, modelOf, modelsFor } from './models.ts';
import { IMAGE_SLOTS, type ImageSlot, imageSlotsOf, LIST_SLOTS, SLOT_LABELS, type Slot } from './nodes.ts';

/** Empty when there is nothing to do. */
export interface LinkPlan {
  changes?: Pick<Partial<WorkflowNode>, 'prompt' | 'params' | 'model'>;
  info?: string;
  error?: string;
  /** The refusal is about a link that the target has, so the target is shown. */
  showTarget?: boolean;
}

const intoPrompt = (source: WorkflowNode, target: WorkflowNode) => ({
  prompt: `${referenceTo(source.id)}\n${target.prompt}`.trim(),
});

/** A list gains the reference; any other slot holds it in place of what it held. */
const withReference = ({ params }: WorkflowNode, slot: ImageSlot, reference: string) => ({
  ...params,
  [slot]: LIST_SLOTS.includes(slot) ? [params?.[slot] || [], reference].flat() : reference,
});

export const intoSlot = (sourceId: string, node: WorkflowNode, slot: ImageSlot) => ({
  params: withReference(node, slot, referenceTo(sourceId)),
});

const hasRoom = (node: WorkflowNode, slot: ImageSlot) => LIST_SLOTS.includes(slot) || !isFilled(node, slot);

/** The node's links as another model takes them: from slots that it lacks to free ones that it has, if there are any. */
export function withModel(node: WorkflowNode, model: string | undefined, models: Models) {
  const slots = inputSlots({ ...node, model }, models).filter((slot) => slot !== 'prompt');
  const moved: ImageSlot[] = [];
  let next = node;
  for (const old of IMAGE_SLOTS.filter((slot) => !slots.includes(slot))) {
    for (const link of linksIn(node, old)) {
      const slot = slots.find((one) => hasRoom(next, one));
      if (!slot) break;
      const held = next.params?.[old];
      const rest = Array.isArray(held) ? held.filter((one) => one !== link) : '';
      next = { ...next, params: { ...next.params, [old]: rest } };
      next = { ...next, params: withReference(next, slot, link) };
      moved.push(slot);
    }
  }
  return { changes: { model, ...(next !== node && { params: next.params }) }, moved };
}

/** Whether a link leads where the node's model takes nothing: the result would be made, and paid for, without it. */
export function ignoresLink(node: WorkflowNode, models: Models): boolean {
  const capabilities = modelOf(node, models)?.capabilities;
  if (!capabilities) return false;
  const linked: Slot[] = IMAGE_SLOTS.filter((slot) => linksIn(node, slot).length > 0);
  if (node.type !== 'text' && isFilled(node, 'prompt')) linked.push('prompt');
  return linked.some((slot) => !capabilities.includes(slot));
}

function planSlotLink(source: WorkflowNode, target: WorkflowNode, slot: Slot): LinkPlan {
  const kind = kindLabel(source.type);
  if (slotOf(target, source.id))
    return { error: '이미 연결돼 있어요 — 자리를 바꾸려면 연결선을 눌러 옮기세요.', showTarget: true };
  if (slot === 'prompt')
    return source.type === 'text'
      ? { changes: intoPrompt(source, target) }
      : { error: `${kind} 결과는 프롬프트 자리에 넣을 수 없어요.` };
  if (source.type !== 'image')
    return { error: `${kind} 결과는 이 자리에 넣을 수 없어요 — 이미지 출력만 받아요.` };
  if (hasRoom(target, slot)) return { changes: intoSlot(source.id, target, slot) };
  return {
    error: `${SLOT_LABELS[slot]} 자리에 이미 연결이 있어요 — 먼저 그 연결선을 끊어주세요.`,
    showTarget: true,
  };
}

/** Chooses the slot, and another model where the target's own has none left. */
function planFreeLink(
  nodes: readonly WorkflowNode[],
  models: Models,
  source: WorkflowNode,
  target: WorkflowNode,
): LinkPlan {
  if (sourcesOf(target).includes(source.id)) return {};
  const kind = kindLabel(source.type);
  const candidates = modelsFor(models, target.type, [...linkedTypes(nodes, target), source.type]);
  const [first] = candidates;
  if (!first)
    return {
      error: `${kind} 결과를 입력으로 받을 수 있는 ${kindLabel(target.type)} 모델이 아직 없어 연결할 수 없어요.`,
    };
  const own = candidates.filter(({ id }) => id === target.model);

  if (source.type === 'text') {
    if (!target.model || own.length > 0) return { changes: intoPrompt(source, target) };
    return {
      changes: { ...intoPrompt(source, target), ...withModel(target, first.id, models).changes },
      info: `${target.id} 모델을 ${first.name || first.id}(으)로 바꿨어요 — 글 입력을 받는 모델이에요.`,
    };
  }

  const filled = IMAGE_SLOTS.filter((slot) => isFilled(target, slot));
  for (const { id, name, capabilities } of [...own, ...candidates]) {
    const slot = imageSlotsOf(target.type).find((one) => capabilities.includes(one) && hasRoom(target, one));
    if (!slot || !filled.every((one) => capabilities.includes(one))) continue;
    const changes = { ...intoSlot(source.id, target, slot), model: id };
    if (id === target.model) return { changes };
    return {
      changes,
      info: `${target.id} 모델을 ${name || id}(으)로 정했어요 — ${kind} 입력을 받는 모델이에요.`,
    };
  }
  return { error: '이미지를 받을 자리가 남은 모델이 없어요 — 기존 이미지 연결을 끊고 다시 이어주세요.' };
}

export function planLink(
  nodes: readonly WorkflowNode[],
  models: Models,
  sourceId: string,
  targetId: string,
  slot?: Slot,
): LinkPlan {
  const source = nodes.find(({ id }) => id === sourceId);
  const target = nodes.find(({ id }) => id === targetId);
  if (!source || !target || source === target) return {};
  if (downstreamOf(nodes, targetId).includes(sourceId))
    return { error: '연결이 고리를 만듭니다 — 이미 반대 방향으로 이어져 있어요.' };
  return slot ? planSlotLink(source, target, slot) : planFreeLink(nodes, models, source, target);
}
