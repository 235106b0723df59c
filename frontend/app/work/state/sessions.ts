/** What the library knows of a text node: its session, and what was said there in another window. */
import { listWhole } from '../../../lib/library/whole.ts';
import { nodeSessionId } from '../../../lib/runs/ids.ts';
import { isMadeFor } from '../../../lib/runs/marks.ts';
import { valueAt } from '../../../lib/runs/references.ts';
import { isFrom, resultOf, transcriptToChat } from '../rules/results.ts';
import { showsEarlierRound } from './round.ts';
import { findNode, get, patchNode, set } from './store.ts';

/** Where a node's tool goes on: with what the round has of it, and with a chat wherever that was held. */
export async function sessionToContinue(nodeId: string, roundId: string): Promise<string | undefined> {
  const own = nodeSessionId(roundId, nodeId);
  const items = await listWhole({ session_id: own }).catch(() => []);
  const node = findNode(nodeId);
  return node && items.some((item) => isMadeFor(node, item)) ? own : node?.sid;
}

export function recordSession(nodeId: string, sid: string): void {
  if (findNode(nodeId)?.sid !== sid) patchNode(nodeId, { sid });
}

/** Brings a text node's chat up to what the library has of it: in the current round, else where it was last held. */
export async function syncNodeChat(nodeId: string, workflowId: string, roundId: string): Promise<void> {
  const session = roundId ? nodeSessionId(roundId, nodeId) : findNode(nodeId)?.sid;
  try {
    const item = session ? (await listWhole({ session_id: session })).at(-1) : undefined;
    if (!session || !item || (await showsEarlierRound())) return;

    const { busy, workflow, outputs, chats } = get();
    const node = findNode(nodeId);
    const isElsewhere = workflow?.id !== workflowId || get().roundId !== roundId;
    if (busy || isElsewhere || !node || !isMadeFor(node, item)) return;
    const chat = transcriptToChat(item);
    const told = valueAt(outputs, nodeId);
    const isNews = !told || !isFrom(told, item);
    if (chat.length >= (chats[nodeId]?.length ?? 0)) set({ chats: { ...chats, [nodeId]: chat } });
    if (!isNews) return;
    recordSession(nodeId, session);
    set({ outputs: { ...outputs, [nodeId]: resultOf(item) } });
  } catch {
    // The next focus asks again.
  }
}
