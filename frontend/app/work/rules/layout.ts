/** Where nodes come to lie on the canvas, and how they are stored. */
import type { Workflow, WorkflowNode } from '../../../lib/api/index.ts';
import { CARD } from './geometry.ts';
import { deriveLinks, renameReferences, sourcesFirst } from './links.ts';
import { type CanvasNode, freeId, idsOf, type Place, type Point } from './nodes.ts';

const ORIGIN = { x: 60, y: 90 };
const COLUMN = 300;
const ROW = 190;
const CASCADE = 40;

/** A node of a workflow has its place in `pos`; one of a round may carry it as the canvas does. */
type AnyNode = WorkflowNode & Partial<Place>;

function placeOf(node: AnyNode): Place | undefined {
  const { x, y, w, h } = typeof node.x === 'number' ? node : ((node.pos ?? {}) as Partial<Place>);
  return typeof x === 'number' && typeof y === 'number'
    ? { x, y, ...(w && { w }), ...(h && { h }) }
    : undefined;
}

export function withoutPlace({ x, y, w, h, pos, ...content }: AnyNode): WorkflowNode {
  return content;
}

const rounded = ({ x, y, w, h }: Place): Place => ({
  x: Math.round(x),
  y: Math.round(y),
  ...(w && { w: Math.round(w) }),
  ...(h && { h: Math.round(h) }),
});

/** Centred on the point, else beside the last node. */
export function placeForNew(nodes: readonly CanvasNode[], point?: Point): Point {
  if (point) return rounded({ x: point.x - CARD.width / 2, y: point.y - CARD.height / 2 });
  const last = nodes.at(-1);
  return last ? { x: last.x + COLUMN, y: last.y } : ORIGIN;
}

function depthsOf(nodes: readonly WorkflowNode[]): Map<string, number> {
  const links = deriveLinks(nodes);
  const depths = new Map<string, number>();
  // A loop would deepen for ever; without one, a pass for each node is enough.
  for (const _ of nodes)
    for (const { from, to } of links)
      depths.set(to, Math.max(depths.get(to) ?? 0, (depths.get(from) ?? 0) + 1));
  return depths;
}

/** Nodes without a place go in columns by their depth. Those among `keep` stay where they are. */
export function autoLayout(
  { graph: { nodes } }: { graph: { nodes: readonly AnyNode[] } },
  keep: readonly CanvasNode[] = [],
): CanvasNode[] {
  const depths = depthsOf(nodes);
  const rows: number[] = [];
  function nextPlace(id: string): Place {
    const depth = depths.get(id) ?? 0;
    const row = rows[depth] ?? 0;
    rows[depth] = row + 1;
    return { x: ORIGIN.x + COLUMN * depth, y: ORIGIN.y + ROW * row };
  }
  return nodes.map((node) => ({
    ...withoutPlace(node),
    prompt: node.prompt ?? '',
    ...(placeOf(keep.find(({ id }) => id === node.id) ?? node) ?? nextPlace(node.id)),
  }));
}

/** A run walks the stored list from first to last, so sources go first. */
export const storedNodes = (nodes: readonly CanvasNode[]): WorkflowNode[] =>
  sourcesFirst(nodes).map((node) => ({ ...withoutPlace(node), pos: rounded(node) }));

/** The nodes of another workflow as they join these: under free ids, arranged as they were, from the origin. */
export function mergedNodes(nodes: readonly CanvasNode[], workflow: Workflow, origin = ORIGIN): CanvasNode[] {
  const incoming = workflow.graph.nodes;
  const newIds = new Map<string, string>();
  for (const { id } of incoming) {
    const taken = [...idsOf(nodes), ...newIds.values()];
    newIds.set(id, taken.includes(id) ? freeId(taken) : id);
  }
  const places = incoming.flatMap((node) => placeOf(node) ?? []);
  const left = Math.min(...places.map(({ x }) => x));
  const top = Math.min(...places.map(({ y }) => y));
  const unplaced = incoming.filter((node) => !placeOf(node));

  return incoming.map((node) => {
    const place = placeOf(node);
    const step = CASCADE * unplaced.indexOf(node);
    const offset = place ? { x: place.x - left, y: place.y - top } : { x: step, y: step };
    return {
      ...renameReferences({ ...withoutPlace(node), prompt: node.prompt ?? '' }, newIds),
      ...rounded({ ...place, x: origin.x + offset.x, y: origin.y + offset.y }),
      id: newIds.get(node.id) ?? node.id,
      from: originOf(workflow, node.id),
    };
  });
}

export const originOf = ({ id, name }: Workflow, node: string) => ({ wf: id, node, ...(name && { name }) });

/** Where a node lies, as a text to compare. */
export const placeAsText = (node: CanvasNode) => JSON.stringify(rounded(node));

/** What the user has made of a node, as a text to compare; the page's own notes don't count. */
export const wordsOf = ({ id, type, source, value, model, prompt, params }: WorkflowNode) =>
  JSON.stringify([
    ...[id, type, source, value || '', model || '', prompt || ''],
    Object.entries(params ?? {}).sort(),
  ]);

/** Neither the order of the nodes nor where they lie is a difference. */
export const wordingOf = (nodes: readonly WorkflowNode[]) => nodes.map(wordsOf).sort().join();

export const contentOf = (nodes: readonly CanvasNode[]) =>
  nodes
    .map((node) => wordsOf(node) + placeAsText(node))
    .sort()
    .join();
