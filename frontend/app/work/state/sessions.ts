/** What the library knows of a node: its session, and what was said there in another window. */
import { type Generation, studioApi } from '../../../lib/api/index.ts';
import { listWhole } from '../../../lib/library/whole.ts';
import { nodeSessionId, parseNodeSessionId } from '../../../lib/runs/ids.ts';
import { isCurrentFor, resultOf, transcriptToChat } from '../rules/results.ts';
import { isNewsToRound } from './round.ts';
import { findNode, get, patchNode, set } from './store.ts';

/** Whether the item was made for the node as it is now. */
export const belongsTo = (nodeId: string, item: Generation) =>
  isCurrentFor(findNode(nodeId), Date.parse(item.created_at));

/** Empty when the node has none and there is no round to name one after. */
export async function findNodeSession(workflowId: string, nodeId: string, roundId: string): Promise<string> {
  const recorded = findNode(nodeId)?.sid;
  if (recorded) return recorded;
  const recent = await studioApi.listGenerations({ modality: 'text', limit: 100 }).catch(() => []);
  const own = recent.filter(
    (item) => parseNodeSessionId(item.session_id)?.node === nodeId && belongsTo(nodeId, item),
  );
  const found = own.find((item) => item.workflow_id === workflowId) ?? own.find((item) => !item.workflow_id);
  return found?.session_id ?? (roundId && nodeSessionId(roundId, nodeId));
}

export function recordSession(nodeId: string, sid: string): void {
  if (findNode(nodeId)?.sid !== sid) patchNode(nodeId, { sid });
}

/** Brings a text node's chat up to what the library has of it. */
export async function syncNodeChat(nodeId: string, workflowId: string, roundId: string): Promise<void> {
  try {
    const session = await findNodeSession(workflowId, nodeId, roundId);
    const item = session ? (await listWhole({ session_id: session })).at(-1) : undefined;
    if (!item) return;
    // A session outlasts rounds: its last word must not replace the answer of another round.
    if (!(await isNewsToRound(Date.parse(item.created_at)))) return;

    const { busy, workflow, outputs, chats } = get();
    if (busy || workflow?.id !== workflowId || get().roundId !== roundId || !belongsTo(nodeId, item)) return;
    const chat = transcriptToChat(item);
    const answer = resultOf(item);
    recordSession(nodeId, session);
    if (chat.length >= (chats[nodeId]?.length ?? 0)) set({ chats: { ...chats, [nodeId]: chat } });
    if (answer && answer !== outputs[nodeId]) set({ outputs: { ...outputs, [nodeId]: answer } });
  } catch {
    // The next focus asks again.
  }
}
