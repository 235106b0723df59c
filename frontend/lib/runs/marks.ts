/**
 * Ids of nodes return, and library items stay. A node's mark tells which of them were made for it as it is now. Each
 * edit gives it a new one:
 *
 *   "k3x9"          on this page only: nothing was made for the node since
 *   "k3x9 1234"     1234 was the number of the library's newest item; what came after it counts
 *   1767000000000   from an earlier version: the time of the edit, by the clock of that machine
 */
import type { Generation, WorkflowNode, WorkflowRun } from '../api/index.ts';
import { uniqueText } from '../base/text.ts';

type Marked = Pick<WorkflowNode, 'since'>;

export const newMark = uniqueText;

export const isNumbered = ({ since }: Marked) => typeof since !== 'string' || since.includes(' ');

export const withNumber = <Node extends Marked>(node: Node, newestItem: number): Node =>
  isNumbered(node) ? node : { ...node, since: `${node.since} ${newestItem}` };

/** Whether a run's results and chats for the node are for the node as it is now. */
export function isSameIn({ graph }: Pick<WorkflowRun, 'graph'>, { id, since }: Marked & { id: string }) {
  const then = graph.nodes.find((node) => node.id === id);
  return !then || then.since === since;
}

export function isMadeFor({ since }: Marked, { id, created_at }: Pick<Generation, 'id' | 'created_at'>) {
  if (since === undefined) return true;
  if (typeof since === 'number') return Date.parse(created_at) >= since;
  return isNumbered({ since }) && id > Number(since.split(' ')[1]);
}
