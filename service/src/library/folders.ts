/*
 * Lists an account's folders and moves sessions into them. A move is written twice: on the items
 * that exist, and in session_folders, where addItem looks up the folder for later ones.
 */
import type { LibraryFolder } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import type { Database } from '../store/database.ts';
import { ofRun } from './items.ts';

export const noSuchFolder = () => refuse(404, '그 폴더를 찾을 수 없어요.');

export const listFolders = (db: Database, account: number) =>
  db.all<LibraryFolder>(
    `SELECT id, name, group_name, workflow_id, (SELECT count(*) FROM items WHERE folder_id = folders.id) AS count
     FROM folders WHERE account = ? ORDER BY id`,
    account,
  );

export const ownsFolder = (db: Database, account: number, folder: number): boolean =>
  Boolean(db.get('SELECT 1 FROM folders WHERE id = ? AND account = ?', folder, account));

/**
 * Finds sessions through their items, so a run that has none yet gives an empty list and a move of
 * it changes nothing.
 */
export function sessionsOfRun(db: Database, account: number, tag: string): string[] {
  const [sql, ...values] = ofRun(tag);
  return db
    .all<{ session_id: string }>(
      `SELECT DISTINCT session_id FROM items WHERE account = ? AND ${sql}`,
      account,
      ...values,
    )
    .map(({ session_id }) => session_id);
}

/** The folder is remembered for the items that the sessions will get. Without one they go to the inbox. */
export function moveSessions(
  db: Database,
  account: number,
  sessions: readonly string[],
  folder: number | null,
): void {
  // Checked before any write, so a folder of another account is refused like one that does not
  // exist.
  if (folder !== null && !ownsFolder(db, account, folder)) noSuchFolder();
  // One transaction, so existing items and the remembered folder cannot end up apart.
  db.transaction(() => {
    for (const session of sessions) {
      db.run('UPDATE items SET folder_id = ? WHERE account = ? AND session_id = ?', folder, account, session);
      db.run('INSERT OR REPLACE INTO session_folders VALUES (?, ?, ?)', account, session, folder);
    }
  });
}
