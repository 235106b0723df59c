/** What a node can take follows from its model. */
import type { Model, NodeType, WorkflowNode } from '../../../lib/api/index.ts';
import { feedsOf, imageSlotsOf, type Slot } from './nodes.ts';

export type Models = Readonly<Partial<Record<NodeType, readonly Model[]>>>;

export const acceptsSource = (model: Model, source: NodeType) =>
  feedsOf(source).some((slot) => model.capabilities.includes(slot));

/** The models of a type that take all these sources, the most used first. */
export const modelsFor = (models: Models, type: NodeType, sources: readonly NodeType[] = []): Model[] =>
  (models[type] ?? [])
    .filter((model) => sources.every((source) => acceptsSource(model, source)))
    .sort((a, b) => (b.used ?? 0) - (a.used ?? 0));

export const modelIdOf = (node: Pick<WorkflowNode, 'type' | 'model'>, models: Models) =>
  node.model || modelsFor(models, node.type)[0]?.id;

/** Nothing when the catalog lacks it. */
export function modelOf(node: WorkflowNode, models: Models): Model | undefined {
  const modelId = modelIdOf(node, models);
  return models[node.type]?.find(({ id }) => id === modelId);
}

/** A model that the catalog lacks counts as taking a prompt and nothing else. */
const capabilitiesOf = (node: WorkflowNode, models: Models): readonly string[] =>
  modelOf(node, models)?.capabilities ?? ['prompt'];

export const takesPrompt = (node: WorkflowNode, models: Models) =>
  capabilitiesOf(node, models).includes('prompt');

export function inputSlots(node: WorkflowNode, models: Models): Slot[] {
  if (node.source) return [];
  const capabilities = capabilitiesOf(node, models);
  const pictures = imageSlotsOf(node.type).filter((slot) => capabilities.includes(slot));
  return capabilities.includes('prompt') || node.type === 'text' ? ['prompt', ...pictures] : pictures;
}

/** The slots that a card lists: none when there is only one, or when the user has folded them. */
export function shownSlots(node: WorkflowNode, models: Models, folded: readonly string[]): Slot[] {
  const slots = inputSlots(node, models);
  return slots.length > 1 && !folded.includes(node.id) ? slots : [];
}
