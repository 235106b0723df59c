/** How results come onto the cards, and what other windows have made of the workflow. */
import type { Workflow } from '../../../lib/api/index.ts';
import { mergeChats } from '../../../lib/runs/chats.ts';
import type { RunMirror } from '../../../lib/runs/mirrors.ts';
import { nodesWith, resultsWith, type Then, type Told } from '../../../lib/runs/told.ts';
import { autoLayout, wordingOf } from '../rules/layout.ts';
import { mergeStored, setApart } from '../rules/merging.ts';
import { allDone, resultsOf } from '../rules/results.ts';
import { get, isOfRound, set } from './store.ts';

export function tellCard(node: Then, told: Told): void {
  const state = get();
  const nodes = nodesWith(state.nodes, node, told);
  if (nodes) set({ nodes, ...resultsWith(state, node, told) });
}

/** Gives the nodes that were changed both here and there: they are as here. */
export function takeStored(stored: Workflow): string[] {
  const state = get();
  const { workflow, savedWorkflow, sentWording, openedName } = state;
  if (!workflow || savedWorkflow?.id !== stored.id) return [];
  const theirs = { ...resultsOf(stored), nodes: autoLayout(stored) };
  if (isOfRound(state)) {
    set(mergeStored(theirs.nodes, state, theirs).page);
    return [];
  }
  const isAsSent = wordingOf(stored.graph.nodes) === sentWording;
  const before = autoLayout(isAsSent ? stored : savedWorkflow);
  const own = setApart(before, state, theirs.nodes);
  const { page, known, clashes } = mergeStored(before, own.page, theirs);
  set({
    ...page,
    selected: own.newId(state.selected),
    workflow: { ...stored, name: workflow.name === openedName ? stored.name : workflow.name },
    openedName: stored.name,
    savedWorkflow: { ...stored, graph: { ...stored.graph, nodes: known } },
    untouched: known,
  });
  return clashes;
}

/** A built-in workflow keeps nothing: its round has what its nodes were told elsewhere. */
export function takeRound(run: RunMirror): void {
  const { outputs } = run;
  const nodes = autoLayout(run);
  const theirs = { nodes, outputs, chats: mergeChats(run, {}), states: allDone(Object.keys(outputs)) };
  set((page) => mergeStored(nodes, page, theirs).page);
}
