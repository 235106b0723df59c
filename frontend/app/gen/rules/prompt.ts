/** From what was typed to the prompt of a picture, a video or a sound. */
import type { TextAttachment } from './attachments.ts';
import { effectiveControl, type Settings } from './models.ts';

const BOUNDARY = String.raw`[\s(\[{,."'“”‘’「」『』（【〈《·—–…:;!?~]`;
const MENTION_PATTERN = new RegExp(String.raw`(^|${BOUNDARY})@([\w가-힣]+)`, 'g');
const OPEN_MENTION = new RegExp(String.raw`(?:^|${BOUNDARY})@([^\s@]*)$`);

interface Draft extends Omit<Settings, 'params'> {
  prompt: string;
  mediaText: TextAttachment | undefined;
  lastPrompt: string;
}

/** A prompt carries the one before it, so that "비 오는 밤으로" changes the cat instead of replacing it. */
export function continuePrompt(draft: Draft, tags: readonly string[]): string {
  const { prompt, mediaText, lastPrompt, model } = draft;
  const limit = effectiveControl(draft, 'prompt')?.max ?? 4000;
  const text = [prompt.trim(), mediaText?.text].filter(Boolean).join('\n\n');
  const mentions = [...text.matchAll(MENTION_PATTERN)].some(([, , name = '']) => tags.includes(name));
  if (!text || mentions || model?.cost_unit === 'char' || text.startsWith(lastPrompt))
    return text.slice(0, limit);
  if (lastPrompt.endsWith(text)) return lastPrompt.slice(0, limit);
  const carried = lastPrompt.slice(0, Math.max(0, limit - text.length - 2));
  return (carried ? `${carried}\n\n${text}` : text).slice(0, limit);
}

/** Models know their pictures by position, not by our tags. */
export const resolveMentions = (text: string, tags: readonly string[]): string =>
  text.replace(MENTION_PATTERN, (mention, boundary, name) =>
    tags.includes(name) ? `${boundary}참고 이미지 ${tags.indexOf(name) + 1}번` : mention,
  );

/** What follows the at sign of a mention that is being typed at the caret. */
export const mentionQuery = (text: string, caret: number): string | undefined =>
  OPEN_MENTION.exec(text.slice(0, caret))?.[1];

export function insertMention(text: string, caret: number, tag: string): { text: string; caret: number } {
  const head = `${text.slice(0, caret).replace(/@[^\s@]*$/, '')}@${tag} `;
  return { text: head + text.slice(caret), caret: head.length };
}

/** The text of a call that failed returns before what was typed since. */
export const returned = (sent: string, typed: string): string =>
  [sent, typed].filter((text) => text.trim()).join('\n');

/** A prompt without the one before it that it carries. */
export const newPart = (prompt: string, previous: string): string =>
  (previous && prompt.startsWith(previous) && prompt.slice(previous.length).trimStart()) || prompt;
