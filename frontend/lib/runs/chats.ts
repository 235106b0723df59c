/** The chats of text nodes, as a run keeps them. */
import { type NodeChat, studioApi } from '../api/index.ts';
import type { RunMirror } from './mirrors.ts';
import { changeRun } from './run-store.ts';

const MOST_MESSAGES = 20;
const MESSAGE_LIMIT = 1500;

type Messages = readonly { role: string; content: unknown }[];

const storedForm = (messages: Messages): NodeChat =>
  messages
    .flatMap(
      ({ role, content }): NodeChat =>
        (role === 'user' || role === 'assistant') && typeof content === 'string'
          ? [{ role, content: content.slice(0, MESSAGE_LIMIT) }]
          : [],
    )
    .slice(-MOST_MESSAGES);

export const saveNodeChat = (runId: string, nodeId: string, messages: Messages) =>
  changeRun(runId, studioApi.saveRunChat(runId, nodeId, storedForm(messages)));

// A chat read back from the library has lost the blanks around its messages.
const wording = (messages: Messages) =>
  JSON.stringify(storedForm(messages).map(({ role, content }) => [role, content.trim()]));

/** Whether a run's chat is only what was kept of the page's own, perhaps some answers ago. The own one is then better. */
export const isCutFrom = (stored: NodeChat, own: Messages) =>
  own.some((_, index) => wording(own.slice(0, index + 1)) === wording(stored));

/** The chats that are newer than the caller has seen; their stamps are recorded in `seen`. */
export function mergeChats(run: Pick<RunMirror, 'chats'>, seen: Record<string, number>) {
  const fresh: Record<string, NodeChat> = {};
  for (const [nodeId, entry] of Object.entries(run.chats)) {
    const [stamp, messages] = Array.isArray(entry) ? [1, entry] : [Number(entry?.at) || 0, entry?.msgs];
    if (!Array.isArray(messages) || messages.length === 0 || stamp <= (seen[nodeId] ?? 0)) continue;
    seen[nodeId] = stamp;
    fresh[nodeId] = messages;
  }
  return fresh;
}
