/** What nodes have made: values, chats, and the library items that they come from. */
import {
  FailedJob,
  type Generation,
  isRefusal,
  messageOf,
  type NodeChat,
  type NodeState,
  type NodeValue,
  type Workflow,
  type WorkflowNode,
} from '../../../lib/api/index.ts';
import { splitTurns } from '../../../lib/chat/transcript.ts';
import { mergeChats } from '../../../lib/runs/chats.ts';
import { parseNodeSessionId } from '../../../lib/runs/ids.ts';
import { isMadeFor } from '../../../lib/runs/marks.ts';
import type { RunMirror } from '../../../lib/runs/mirrors.ts';
import { fillTemplate, valueAt } from '../../../lib/runs/references.ts';
import { resultOf } from '../../../lib/runs/told.ts';

export interface Results {
  outputs: Record<string, NodeValue>;
  chats: Record<string, NodeChat>;
  states: Record<string, NodeState>;
}

export const resultsOf = ({ outputs = {}, chats = {}, states = {} }: Workflow): Results => ({
  outputs,
  chats,
  states,
});

export const allDone = (ids: readonly string[]): Results['states'] =>
  Object.fromEntries(ids.map((id) => [id, 'done']));

export function transcriptToChat(item: Pick<Generation, 'modality' | 'outputs' | 'prompt'>): NodeChat {
  const chat = splitTurns(item.prompt);
  const answer = resultOf(item);
  return answer && answer !== chat.at(-1)?.content ? [...chat, { role: 'assistant', content: answer }] : chat;
}

/** A transcript holds only the newest turns of a long chat: those before them stay as they are known. */
export function withEarlierTurns(known: NodeChat = [], chat: NodeChat): NodeChat {
  const joint = chat.findLastIndex(({ content }) => content === known.at(-1)?.content.trim());
  const isCut = chat.length > 2 && joint >= 0 && known.length > joint + 1;
  return isCut ? [...known, ...chat.slice(joint + 1)] : chat;
}

/** A node that has a value but no chat was asked its prompt. */
export function chatOf(node: WorkflowNode, { outputs, chats }: Omit<Results, 'states'>): NodeChat {
  const chat = chats[node.id];
  if (Array.isArray(chat) && chat.length > 0) return chat;
  const answer = valueAt(outputs, node.id);
  if (!answer) return [];
  return [
    { role: 'user', content: fillTemplate(node.prompt, { outputs }) },
    { role: 'assistant', content: answer },
  ];
}

export interface RoundResults extends Omit<Results, 'states'> {
  /** Where the library has what a node made. */
  sessions: Record<string, string>;
}

/**
 * What a round's nodes have made: what the round was told, else what the library got in a node's window, from which it
 * was never sent. Of a chat, the last answer counts.
 */
export function roundResults(
  { graph, outputs, chats }: Pick<RunMirror, 'graph' | 'outputs' | 'chats'>,
  items: readonly Generation[],
): RoundResults {
  const results: RoundResults = { outputs: { ...outputs }, chats: mergeChats({ chats }, {}), sessions: {} };
  for (const node of graph.nodes) {
    const made = items.filter(
      (item) =>
        parseNodeSessionId(item.session_id)?.node === node.id && resultOf(item) && isMadeFor(node, item),
    );
    const newest = made.at(-1);
    if (!newest) continue;
    const told = valueAt(outputs, node.id);
    const isOver = node.type === 'text' && !isFrom(told, newest);
    if (!told || isOver) results.outputs[node.id] = resultOf(newest);
    if (node.type === 'text') results.chats[node.id] = transcriptToChat(newest);
    results.sessions[node.id] = newest.session_id;
  }
  return results;
}

/** Of an answer, a part may have been taken. */
const isFrom = (value: string, { outputs }: Pick<Generation, 'outputs'>) =>
  outputs.join('\n').includes(value);

export const only = <Value>(
  record: Record<string, Value>,
  keep: (id: string) => unknown,
): Record<string, Value> => Object.fromEntries(Object.entries(record).filter(([id]) => keep(id)));

export const without = <Value>(record: Record<string, Value>, ids: readonly string[]) =>
  only(record, (id) => !ids.includes(id));

/** Whether there is a result that the workflow was saved without. */
export const hasNewResults = (own: Results['outputs'], saved: Results['outputs'] = {}) =>
  Object.keys(own).some((id) => valueAt(own, id) !== valueAt(saved, id));

/** The page's values after a save: where the service has cut a text, what it kept is shown. */
export function valuesAfterSave(own: Results['outputs'], saved: Results['outputs']): Results['outputs'] {
  const wasCut = (id: string) => valueAt(saved, id) !== '' && valueAt(own, id).startsWith(valueAt(saved, id));
  return { ...saved, ...only(own, (id) => !wasCut(id)) };
}

/** What has become of a node whose run failed, and the words for it. */
export function failureOf(error: unknown): [NodeState, string] {
  const message = messageOf(error, '연결 끊김');
  if (isRefusal(error) || error instanceof FailedJob) return ['failed', `실행 실패: ${message}`];
  return [
    'stopped',
    `응답을 받지 못했습니다 (${message}). 서버에서는 이미 만들어졌을 수 있으니, 다시 실행하기 전에 라이브러리에서 결과를 확인해주세요.`,
  ];
}
