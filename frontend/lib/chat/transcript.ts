/**
 * A chat travels to the model, and rests in the library, as one text:
 *
 *   [이전 대화 요약]      only once older turns were folded
 *   …
 *
 *   사용자: …
 *
 *   어시스턴트: …
 *
 *   사용자: …
 *
 *   어시스턴트:          the cue for the next answer
 */
import type { Generation } from '../api/index.ts';
import { isHttpUrl } from '../base/text.ts';

export interface ChatMessage {
  role: 'user' | 'assistant';
  content: string;
  fileName?: string;
  fileText?: string;
  /** Addresses of pictures; data URLs until they are uploaded. */
  attach?: string[];
  /** The library's item that holds the question and its answer. */
  item?: number | undefined;
}

export interface ChatSummary {
  text: string;
  /** The index of the first message that is not folded into the text. */
  upto: number;
}

export interface Chat {
  messages: ChatMessage[];
  summary: ChatSummary | undefined;
}

const WINDOW = 7500;
const USER = '사용자: ';
const ASSISTANT = '어시스턴트: ';
const CUE = '\n어시스턴트:';

function pictureNote(urls: readonly string[]): string {
  const list = urls.some((url) => url.startsWith('data:')) ? '' : `: ${urls.join(' ')}`;
  return `[이미지 ${urls.length}장 첨부${list}]\n`;
}

export function formatTurn({ role, content, fileName, fileText, attach }: ChatMessage): string {
  const file = fileText ? `[첨부 파일: ${fileName}]\n${fileText}\n\n` : '';
  return `${role === 'user' ? USER : ASSISTANT}${file}${attach?.length ? pictureNote(attach) : ''}${content}\n`;
}

const summaryBlock = (summary?: ChatSummary) =>
  summary?.text ? `[이전 대화 요약]\n${summary.text}\n\n` : '';

/** The index from which the unfolded turns fit the window, each counted `gap` longer. The newest always does. */
function windowStart(
  messages: readonly ChatMessage[],
  summary: ChatSummary | undefined,
  gap: number,
): number {
  let room = WINDOW - summaryBlock(summary).length;
  const newest = messages.length - 1;
  for (let index = newest; index >= (summary?.upto ?? 0); index--) {
    room -= formatTurn(messages[index] as ChatMessage).length + gap;
    if (room < 0) return Math.min(index + 1, newest);
  }
  return Math.min(summary?.upto ?? 0, newest);
}

/** What the model is sent: the summary, as many of the newest turns as fit, and the cue. */
export function transcriptPrompt(messages: readonly ChatMessage[], summary?: ChatSummary): string {
  const turns = messages.slice(windowStart(messages, summary, 0)).map(formatTurn);
  return summaryBlock(summary) + turns.join('\n') + CUE;
}

/** The index before which turns must be folded into the summary, for the rest to fit. */
export const foldEnd = (messages: readonly ChatMessage[], summary?: ChatSummary): number =>
  windowStart(messages, summary, 1);

/** The turns of a stored prompt; what bears no role counts as the user's. */
export function splitTurns(prompt: string): ChatMessage[] {
  return prompt
    .replace(/\n어시스턴트:\s*$/, '')
    .split(/\n\n(?=사용자: |어시스턴트: )/)
    .flatMap((piece): ChatMessage[] => {
      if (piece.startsWith(ASSISTANT))
        return [{ role: 'assistant', content: piece.slice(ASSISTANT.length).trim() }];
      if (piece.startsWith(USER)) return [{ role: 'user', content: piece.slice(USER.length).trim() }];
      return piece.trim() ? [{ role: 'user', content: piece.trim() }] : [];
    });
}

function withPictures(message: ChatMessage): ChatMessage {
  const note = /(^|\n)\[이미지 \d+장 첨부: ([^\]]*)\]\n?/;
  const attach = note.exec(message.content)?.[2]?.split(' ').filter(isHttpUrl) ?? [];
  return attach.length > 0
    ? { ...message, attach, content: message.content.replace(note, '$1').trim() }
    : message;
}

/** The chat as it stood after a stored answer. */
export function parseTranscript({ prompt, outputs }: Partial<Pick<Generation, 'prompt' | 'outputs'>>): Chat {
  const text = prompt ?? '';
  const head = /^\[이전 대화 요약\]\n([\s\S]*?)\n\n(?=사용자: |어시스턴트: |(?:\n어시스턴트:\s*)?$)/.exec(
    text,
  );
  const messages = splitTurns(text.slice(head?.[0].length));
  const answer = outputs?.[0];
  if (answer && messages.at(-1)?.content !== answer) messages.push({ role: 'assistant', content: answer });
  return {
    messages: messages.map(withPictures),
    summary: head ? { text: (head[1] ?? '').trim(), upto: 0 } : undefined,
  };
}
