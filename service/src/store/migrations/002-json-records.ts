/*
 * Copies the accounts, sessions and generations of data.json into the tables. Accounts go first,
 * because the file links records by user_id while the tables link them by row number, and the map
 * built on the way translates between the two.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from '../database.ts';

interface JsonRecords {
  accounts?: {
    user_id: string;
    nickname: string;
    role: string;
    email: string;
    password: string;
    credits: number;
  }[];
  sessions?: { tokenHash: string; user_id: string; expires: number }[];
  generations?: {
    id: number;
    user_id: string;
    modality: string;
    model_id: string;
    prompt: string;
    outputs: string[];
    session_id: string;
    created_at: string;
  }[];
}

/** The first service kept everything in one JSON file, which is left where it is. */
export function takeOverJson(db: Database, dataFolder: string): void {
  const file = join(dataFolder, 'data.json');
  // A fresh data folder has no such file; the migration then counts as done with nothing copied.
  if (!existsSync(file)) return;
  const {
    accounts = [],
    sessions = [],
    generations = [],
  }: JsonRecords = JSON.parse(readFileSync(file, 'utf8'));
  const numbers = new Map<string, number>();
  for (const { user_id, nickname, role, email, password, credits } of accounts)
    numbers.set(user_id, db.insert('accounts', { user_id, nickname, role, email, password, credits }));
  for (const { tokenHash, user_id, expires } of sessions) {
    const account = numbers.get(user_id);
    // Row numbers start at 1, so a missing number means that the account isn't in the file. Such a
    // session is left out, as the foreign key needs an account.
    if (account)
      db.insert('sessions', { token_hash: tokenHash, account, expires_at: new Date(expires).toISOString() });
  }
  for (const { id, user_id, modality, model_id, prompt, outputs, session_id, created_at } of generations) {
    const account = numbers.get(user_id);
    if (!account) continue;
    // 'file:ab.png' becomes 'ab.png'; a text without the prefix stays as it is.
    const names = outputs.map((output) => output.replace(/^file:/, ''));
    db.insert('items', {
      id,
      account,
      modality,
      model_id,
      prompt,
      session_id,
      created_at,
      workflow_id: '',
      params: '{}',
      outputs: JSON.stringify(names),
    });
    // Without this row, deleting the item later would never release its file.
    for (const name of names) db.insert('file_holders', { kind: 'items', holder: id, name });
  }
}
