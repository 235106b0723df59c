/** There is no list of links: a node is linked to those that its prompt and parameters refer to. */
import type { WorkflowNode } from '../../../lib/api/index.ts';
import { REFERENCE, referencesIn, referenceTo, sourcesOf } from '../../../lib/runs/references.ts';
import { idsOf, type Slot } from './nodes.ts';

export interface Link {
  from: string;
  to: string;
}

export function deriveLinks(nodes: readonly WorkflowNode[]): Link[] {
  const ids = new Set(idsOf(nodes));
  return nodes.flatMap((node) =>
    sourcesOf(node)
      .filter((from) => ids.has(from))
      .map((from) => ({ from, to: node.id })),
  );
}

/** The key of the parameter through which a source enters, else "prompt", else nothing. */
export function slotOf(target: WorkflowNode, sourceId: string): string | undefined {
  const reference = referenceTo(sourceId);
  const [key] =
    Object.entries(target.params ?? {}).find(([, held]) => [held].flat().includes(reference)) ?? [];
  return key ?? (referencesIn(target.prompt).includes(sourceId) ? 'prompt' : undefined);
}

export function isFilled(node: WorkflowNode, slot: Slot): boolean {
  if (slot === 'prompt') return referencesIn(node.prompt).length > 0;
  const held = node.params?.[slot];
  return Array.isArray(held) ? held.length > 0 : typeof held === 'string' && held.trim() !== '';
}

/** What a slot holds of other nodes, each as it stands there. */
export function linksIn({ params }: WorkflowNode, slot: Slot): string[] {
  const texts = [params?.[slot]].flat().filter((held) => typeof held === 'string');
  return texts.filter((text) => referencesIn(text).length > 0);
}

/** The node itself and all that depend on it. */
export function downstreamOf(nodes: readonly WorkflowNode[], id: string): string[] {
  const links = deriveLinks(nodes);
  const reached = new Set([id]);
  for (const source of reached) for (const { from, to } of links) if (from === source) reached.add(to);
  return [...reached];
}

export function linkedTypes(nodes: readonly WorkflowNode[], target: WorkflowNode) {
  const sources = sourcesOf(target);
  return [...new Set(nodes.filter(({ id }) => sources.includes(id)).map(({ type }) => type))];
}

/** The same order, except that no node stands before its sources. The nodes of a loop come last. */
export function sourcesFirst<Node extends WorkflowNode>(nodes: readonly Node[]): Node[] {
  const ready = nodes.find((node) => !sourcesOf(node).some((source) => idsOf(nodes).includes(source)));
  return ready ? [ready, ...sourcesFirst(nodes.filter((node) => node !== ready))] : [...nodes];
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;

/** A value with every text in it changed, however deep. Texts that become empty leave their lists. */
function mapTexts<Value>(value: Value, change: (text: string) => string): Value;
function mapTexts(value: unknown, change: (text: string) => string): unknown {
  if (typeof value === 'string') return change(value);
  if (Array.isArray(value)) return value.map((one) => mapTexts(one, change)).filter((one) => one !== '');
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, mapTexts(one, change)]));
}

const withTexts = <Node extends WorkflowNode>(node: Node, change: (text: string) => string): Node => ({
  ...node,
  prompt: change(node.prompt),
  ...(node.params && { params: mapTexts(node.params, change) }),
});

export const stripReferences = <Node extends WorkflowNode>(node: Node, id: string): Node =>
  withTexts(node, (text) => text.replace(REFERENCE, (whole, source) => (source === id ? '' : whole)).trim());

export const renameReferences = <Node extends WorkflowNode>(
  node: Node,
  newIds: ReadonlyMap<string, string>,
) =>
  withTexts(node, (text) =>
    text.replace(REFERENCE, (whole, source) => {
      const newId = newIds.get(source);
      return newId && newId !== source ? referenceTo(newId) : whole;
    }),
  );

function withoutEmptyTexts(record: Record<string, unknown>): Record<string, unknown> {
  const filled = Object.entries(record).filter(([, value]) => value !== '');
  return Object.fromEntries(
    filled.map(([key, value]) => [
      key,
      isRecord(value) && !Array.isArray(value) ? withoutEmptyTexts(value) : value,
    ]),
  );
}

/** A node that refers to no other. */
export function detached(node: WorkflowNode): WorkflowNode {
  const { params = {}, ...rest } = withTexts(node, (text) =>
    text
      .replace(REFERENCE, '')
      .replace(/\n{3,}/g, '\n\n')
      .trim(),
  );
  const left = withoutEmptyTexts(params);
  return Object.keys(left).length > 0 ? { ...rest, params: left } : rest;
}
