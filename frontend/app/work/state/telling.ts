/** How results come onto the cards: by the rule by which the saved workflow and the round take them. */
import type { WorkflowNode } from '../../../lib/api/index.ts';
import { nodesWith, resultsWith, type Then, type Told } from '../../../lib/runs/told.ts';
import { type Holder, hasSameWords, mergeStored } from '../rules/results.ts';
import { get, set } from './store.ts';

export function tellCard(node: Then, told: Told): void {
  const state = get();
  const nodes = nodesWith(state.nodes, node, told);
  if (nodes) set({ nodes, ...resultsWith(state, node, told) });
}

/** What other windows have told the nodes, as the workflow has it, or the round of one that is built in. */
export function takeStored(stored: Holder): void {
  const { savedWorkflow: before } = get();
  if (!before) return;
  const theirs = (node: WorkflowNode) => stored.graph.nodes.find((one) => hasSameWords(one, node));
  const known = before.graph.nodes.map((node) => ({ ...node, since: (theirs(node) ?? node).since }));
  set((page) => ({
    ...mergeStored(before.graph.nodes, page, stored),
    ...(!before.builtin && {
      savedWorkflow: { ...before, outputs: stored.outputs, graph: { ...before.graph, nodes: known } },
    }),
  }));
}
