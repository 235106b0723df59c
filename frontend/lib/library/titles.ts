/** The names of sessions. They are kept in this browser only. */
import type { Generation } from '../api/index.ts';
import { readStoredRecord, writeStored } from '../base/storage.ts';
import { oneLine } from '../base/text.ts';

const KEY = 'chat_titles';
const LONGEST = 40;

/** Empty when the session was given none. */
export function givenTitle(sessionId: string): string {
  const title = sessionId && readStoredRecord(KEY)[sessionId];
  return typeof title === 'string' ? title.slice(0, LONGEST) : '';
}

/** An empty title gives the session its own words back. */
export function renameSession(sessionId: string, title: string): void {
  const { [sessionId]: _, ...others } = readStoredRecord(KEY);
  const wanted = title.trim().slice(0, LONGEST);
  writeStored(KEY, JSON.stringify(wanted ? { ...others, [sessionId]: wanted } : others));
}

/** The title of a workflow step's session, unless it has one already. */
export function nameStepSession(sessionId: string, workflowName: string, nodeId: string): void {
  if (!givenTitle(sessionId)) renameSession(sessionId, `${workflowName} · ${nodeId}`);
}

/** The given title, else the user's first words without what a chat wraps around them. */
export function sessionTitle(
  item: Pick<Generation, 'session_id' | 'prompt'> & { firstPrompt?: string },
): string {
  const words = (item.firstPrompt ?? item.prompt ?? '')
    .replace(/^\[이전 대화 요약\]\n[\s\S]*?\n[ \t]*\n/, '')
    .replace(/^사용자:\s*/, '')
    .replace(/\n어시스턴트:[\s\S]*$/, '');
  return givenTitle(item.session_id) || oneLine(words).slice(0, LONGEST) || '(프롬프트 없음)';
}
