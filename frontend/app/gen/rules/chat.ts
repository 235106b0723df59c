/** Folding a long chat, bringing it back from the library, and taking messages out of it. */
import type { Generation, Model } from '../../../lib/api/index.ts';
import {
  type Chat,
  type ChatMessage,
  type ChatSummary,
  foldEnd,
  formatTurn,
  parseTranscript,
} from '../../../lib/chat/transcript.ts';
import type { TextAttachment } from './attachments.ts';

interface Draft {
  prompt: string;
  chatDocument: TextAttachment | undefined;
  chatImages: string[];
}

export const questionOf = ({ prompt, chatDocument, chatImages }: Draft): ChatMessage => ({
  role: 'user',
  content: prompt.trim(),
  ...(chatDocument && { fileName: chatDocument.name, fileText: chatDocument.text }),
  ...(chatImages.length > 0 && { attach: chatImages }),
});

/** The old turns that no longer fit beside a question: each time there are some, their summary is paid for, too. */
export const turnsToFold = ({ messages, summary }: Chat, question: ChatMessage): ChatMessage[] =>
  messages.slice(summary?.upto, foldEnd([...messages, question], summary));

const FOLD_INSTRUCTION =
  '긴 대화에서 오래되어 접히는 부분이다. 이후 대화에 필요한 사실·결정·이름·숫자·요청사항을 보존해 한국어 800자 이내로 요약하라. 요약문만 출력한다.';

export function foldPrompt(folded: readonly ChatMessage[], summary: ChatSummary | undefined): string {
  const earlier = summary?.text ? `[기존 요약]\n${summary.text}\n\n` : '';
  return `${FOLD_INSTRUCTION}\n\n${earlier}[접히는 대화]\n${folded.map(formatTurn).join('\n')}`;
}

export const cheapestModel = (models: readonly Model[]): Model | undefined =>
  models.toSorted(
    (a, b) => (a.credits ?? 9e9) - (b.credits ?? 9e9) || (a.unit_cost_usd ?? 9) - (b.unit_cost_usd ?? 9),
  )[0];

const isSame = (one: ChatMessage, other: ChatMessage | undefined) =>
  other !== undefined && formatTurn(one).trim() === formatTurn(other).trim();

/**
 * A chat with one more stored answer. Its prompt holds only the turns that were sent with the question: those before them
 * stay as they are known, and what is missing from there on was taken out.
 *
 *   known    1 2 3 4 5 6 7
 *   sent           4 5   7 8      with a summary of 1 to 3
 *   then     1 2 3 4 5   7 8 and its answer
 */
export function chatAfter({ messages, summary }: Chat, { id, prompt, outputs }: Generation): Chat {
  const sent = parseTranscript({ prompt, outputs: [outputs.join('\n')] });
  const asked = sent.messages.findLastIndex(({ role }) => role === 'user');
  const question = sent.messages[asked];
  if (!question) return { messages, summary };
  const earlier = sent.messages.slice(0, asked);
  // Where the sent turns begin; when none was taken out, their number tells it as well.
  const latest = Math.max(0, messages.length - asked);
  const found = messages.findLastIndex((message, index) => index <= latest && isSame(message, earlier[0]));
  const start = found < 0 ? latest : found;

  const text = sent.summary?.text ?? '';
  const folded = summary?.upto ?? 0;
  const fitting = foldEnd([...messages, question], summary);
  // A workflow's node that was run anew has begun anew.
  const isNew = !text && asked === 0 && fitting < messages.length;
  // Only where all that wasn't folded had room, what is missing at the beginning was taken out.
  const hadRoom = text === (summary?.text ?? '') && fitting <= folded;
  const upto = isNew ? 0 : hadRoom ? Math.min(start, folded) : start;

  const rest = messages.slice(upto);
  const known = (turn: ChatMessage) => {
    const place = rest.findLastIndex((message) => isSame(message, turn));
    return rest.splice(place < 0 ? rest.length : place)[0] ?? turn;
  };
  const added = sent.messages.slice(asked).map((message) => ({ ...message, item: id }));
  return {
    // From the last to the first: of equal questions, the answer tells which one it was.
    messages: [...messages.slice(0, upto), ...earlier.toReversed().map(known).toReversed(), ...added],
    summary: text || upto > 0 ? { text, upto } : undefined,
  };
}

export function withoutItems({ messages, summary }: Chat, isGone: (item: number) => boolean): Chat {
  const isLeft = ({ item }: ChatMessage) => item === undefined || !isGone(item);
  return {
    messages: messages.filter(isLeft),
    summary: summary && { ...summary, upto: messages.slice(0, summary.upto).filter(isLeft).length },
  };
}

/** Without a question and its answer, whichever of the two stands at the index. */
export function withoutPair({ messages, summary }: Chat, index: number): Chat {
  const first = messages[index]?.role === 'user' ? index : index - 1;
  const isPair = messages[first]?.role === 'user' && messages[first + 1]?.role === 'assistant';
  const removed = isPair ? [first, first + 1] : [index];
  return {
    messages: messages.filter((_, place) => !removed.includes(place)),
    summary: summary && {
      ...summary,
      upto: summary.upto - removed.filter((place) => place < summary.upto).length,
    },
  };
}

/** Without what was taken out of another copy of the chat: each a pair, or a message that stood alone. */
export const withoutCleared = (messages: ChatMessage[], cleared: readonly ChatMessage[][]): ChatMessage[] =>
  cleared.reduce((left, gone) => {
    const at = left.findIndex((_, start) => gone.every((one, step) => isSame(one, left[start + step])));
    return at < 0 ? left : left.toSpliced(at, gone.length);
  }, messages);
