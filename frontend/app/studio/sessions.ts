import type { Generation } from '../../lib/api/index.ts';
import { pagesOf } from '../../lib/library/whole.ts';

const MOST_ITEMS = 600;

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
  for await (const page of pagesOf({ modality: tool })) {
    items.push(...page);
    if (items.length >= MOST_ITEMS) break;
  }
  return sessionRows(items);
}
