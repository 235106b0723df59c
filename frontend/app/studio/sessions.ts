import { type Generation, studioApi } from '../../lib/api/index.ts';

const PAGE = 200;
const PAGES = 3;
const TITLES_KEY = 'chat_titles';

/** The newest item of a session, with the words that began it. */
export interface SessionRow extends Generation {
  key: string;
  firstPrompt: string;
}

export function sessionRows(items: readonly Generation[]): SessionRow[] {
  const newestFirst = items.toSorted((a, b) =>
    a.created_at < b.created_at ? 1 : a.created_at > b.created_at ? -1 : 0,
  );
  const rows = new Map<string, SessionRow>();
  for (const item of newestFirst) {
    const key = item.session_id || `row-${item.id}`;
    const row = rows.get(key);
    // Every older item overwrites it, so the oldest one's words remain.
    if (row) row.firstPrompt = item.prompt ?? '';
    else rows.set(key, { ...item, key, firstPrompt: item.prompt ?? '' });
  }
  return [...rows.values()];
}

export async function loadSessions(tool: string): Promise<SessionRow[]> {
  const items: Generation[] = [];
  for (let page = 0; page < PAGES; page++) {
    const found = await studioApi.listGenerations({ modality: tool, limit: PAGE, offset: page * PAGE });
    items.push(...found);
    if (found.length < PAGE) break;
  }
  return sessionRows(items);
}

function readTitles(): Record<string, string> {
  const titles: unknown = JSON.parse(localStorage.getItem(TITLES_KEY) ?? '{}');
  if (typeof titles !== 'object' || titles === null) throw new Error('The titles are unreadable.');
  return titles as Record<string, string>;
}

/** An empty title gives the session its own words back. */
export function renameSession(sessionId: string, title: string): void {
  try {
    const { [sessionId]: _, ...others } = readTitles();
    const wanted = title.trim().slice(0, 40);
    localStorage.setItem(TITLES_KEY, JSON.stringify(wanted ? { ...others, [sessionId]: wanted } : others));
  } catch {
    // Everything stays as it was.
  }
}

function givenTitle(sessionId: string): string {
  try {
    const title = sessionId && readTitles()[sessionId];
    return typeof title === 'string' ? title.slice(0, 40) : '';
  } catch {
    return '';
  }
}

/** The given title, else the user's first words without what a chat wraps around them. */
export function sessionTitle(
  item: Pick<Generation, 'session_id' | 'prompt'> & { firstPrompt?: string },
): string {
  const given = givenTitle(item.session_id);
  if (given) return given;
  return (
    (item.firstPrompt ?? item.prompt ?? '')
      .replace(/^\[이전 대화 요약\]\n[\s\S]*?\n[ \t]*\n/, '')
      .replace(/^사용자:\s*/, '')
      .replace(/\n어시스턴트:[\s\S]*$/, '')
      .replace(/\s+/g, ' ')
      .slice(0, 40) || '(프롬프트 없음)'
  );
}
