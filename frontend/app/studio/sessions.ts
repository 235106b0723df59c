import { type Generation, studioApi } from '../../lib/api/index.ts';

const PAGE = 200;
const PAGES = 3;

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
