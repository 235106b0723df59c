/*
 * Lays out the first tables of the database, with triggers that tidy up after deleted rows. Items,
 * folders, workflows and runs go with their account by foreign key, while calls and tickets copy
 * the user_id as text and stay. Stored files are followed in file_holders, by record and file
 * name; deleting a row there puts the name into released_files, where the sweep of Files looks for
 * it. The foreign keys act because Database turns them on for its connection.
 */
import type { Database } from '../database.ts';

/** With AUTOINCREMENT, the id of a deleted row never returns. */
const ID = 'id INTEGER PRIMARY KEY AUTOINCREMENT';
/**
 * Being NOT NULL, the column can't be emptied, so the row has to go with its account. A further
 * constraint may follow: reset_tokens adds UNIQUE, so an account has at most one token there.
 */
const ACCOUNT = 'account INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE';
/**
 * Deleting a folder keeps what was in it: an item with folder_id 7 gets null when folder 7 goes,
 * the same value as for an item in no folder.
 */
const FOLDER = 'folder_id INTEGER REFERENCES folders ON DELETE SET NULL';

/**
 * Runs as the first migration, on a database without these tables, since CREATE TABLE fails where
 * one exists. A database that has been through it doesn't see edits made here, so a change of
 * layout belongs in a new migration, as with view_only, which a later one drops.
 */
export function createTables(db: Database): void {
  // Some rules rest on the constraints. CHECK (credits >= 0) makes taking 5 from a balance of 3
  // fail. UNIQUE (account, key) bars a second job with the same key, but SQLite counts nulls as
  // different, so jobs without a key don't clash. Through room_emptied a room goes with its last
  // member, and its messages follow by cascade.
  db.script(`
    CREATE TABLE accounts (${ID}, user_id TEXT NOT NULL UNIQUE, nickname TEXT NOT NULL, role TEXT NOT NULL,
      email TEXT NOT NULL COLLATE NOCASE, password TEXT NOT NULL, credits INTEGER NOT NULL CHECK (credits >= 0));
    CREATE TABLE sessions (token_hash TEXT PRIMARY KEY, ${ACCOUNT}, expires_at TEXT NOT NULL,
      view_only INTEGER NOT NULL DEFAULT 0);
    CREATE TABLE reset_tokens (token_hash TEXT PRIMARY KEY, ${ACCOUNT} UNIQUE, expires_at TEXT NOT NULL);
    CREATE TABLE invites (code TEXT PRIMARY KEY, note TEXT NOT NULL, used_by TEXT, used_at TEXT);
    CREATE TABLE operator_views (${ID}, operator TEXT NOT NULL, viewed TEXT NOT NULL, created_at TEXT NOT NULL);

    CREATE TABLE settings (key TEXT PRIMARY KEY, value REAL NOT NULL);
    -- A grant by an operator has no modality.
    CREATE TABLE ledger (${ID}, ${ACCOUNT}, amount INTEGER NOT NULL, modality TEXT, created_at TEXT NOT NULL);
    CREATE INDEX ledger_by_account ON ledger (account, created_at);
    -- Calls outlive their account: what was spent stays spent.
    CREATE TABLE calls (${ID}, user_id TEXT NOT NULL, role TEXT NOT NULL, model_id TEXT NOT NULL,
      credits INTEGER NOT NULL, cost_usd REAL NOT NULL, error TEXT, created_at TEXT NOT NULL);
    CREATE INDEX calls_by_time ON calls (created_at);

    CREATE TABLE folders (${ID}, ${ACCOUNT}, name TEXT NOT NULL, group_name TEXT NOT NULL, workflow_id TEXT NOT NULL);
    CREATE TABLE items (${ID}, ${ACCOUNT}, modality TEXT NOT NULL, model_id TEXT NOT NULL, session_id TEXT NOT NULL,
      ${FOLDER}, workflow_id TEXT NOT NULL, created_at TEXT NOT NULL,
      prompt TEXT NOT NULL, params TEXT NOT NULL, outputs TEXT NOT NULL);
    CREATE INDEX items_by_account ON items (account);
    CREATE INDEX items_by_session ON items (account, session_id);
    CREATE INDEX items_by_folder ON items (folder_id);
    CREATE TABLE session_folders (${ACCOUNT}, session_id TEXT NOT NULL, ${FOLDER}, PRIMARY KEY (account, session_id));

    CREATE TABLE jobs (id TEXT PRIMARY KEY, account INTEGER REFERENCES accounts ON DELETE SET NULL, key TEXT,
      user_id TEXT NOT NULL, role TEXT NOT NULL, model_id TEXT NOT NULL, modality TEXT NOT NULL, state TEXT NOT NULL,
      credits INTEGER NOT NULL, cost_usd REAL NOT NULL, outputs TEXT, item INTEGER, seconds REAL, error TEXT,
      created_at TEXT NOT NULL, UNIQUE (account, key));

    CREATE TABLE workflows (${ID}, ${ACCOUNT}, updated_at TEXT NOT NULL, draft TEXT NOT NULL);
    CREATE TABLE runs (${ID}, ${ACCOUNT}, run_id TEXT NOT NULL, wf TEXT NOT NULL, mode TEXT NOT NULL, ${FOLDER},
      created_at TEXT NOT NULL, updated_at TEXT NOT NULL, progress TEXT NOT NULL, UNIQUE (account, run_id));

    CREATE TABLE contacts (${ACCOUNT}, contact INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
      PRIMARY KEY (account, contact));
    -- The room of two people is known by their pair of numbers; a group has none.
    CREATE TABLE rooms (${ID}, pair TEXT UNIQUE, name TEXT NOT NULL, created_at TEXT NOT NULL);
    CREATE TABLE members (room INTEGER NOT NULL REFERENCES rooms ON DELETE CASCADE, ${ACCOUNT},
      last_read INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (room, account));
    CREATE TRIGGER room_emptied AFTER DELETE ON members WHEN NOT EXISTS (SELECT 1 FROM members WHERE room = old.room)
      BEGIN DELETE FROM rooms WHERE id = old.room; END;
    CREATE TABLE messages (${ID}, room INTEGER NOT NULL REFERENCES rooms ON DELETE CASCADE,
      sender INTEGER REFERENCES accounts ON DELETE SET NULL, sender_id TEXT NOT NULL, created_at TEXT NOT NULL,
      body TEXT NOT NULL, attachment TEXT);
    CREATE INDEX messages_by_room ON messages (room);
    CREATE TABLE saved_attachments (item INTEGER PRIMARY KEY REFERENCES items ON DELETE CASCADE, ${ACCOUNT},
      message INTEGER NOT NULL, UNIQUE (account, message));

    CREATE TABLE notices (${ID}, message TEXT NOT NULL, created_at TEXT NOT NULL, expires_at TEXT);
    CREATE TABLE maintenance (${ID}, scheduled_at TEXT NOT NULL, message TEXT NOT NULL, status TEXT NOT NULL);
    CREATE TABLE tickets (${ID}, user_id TEXT NOT NULL, subject TEXT NOT NULL, message TEXT NOT NULL,
      reply TEXT NOT NULL DEFAULT '', status TEXT NOT NULL DEFAULT 'open', created_at TEXT NOT NULL);

    -- Which record names which stored file. A file that has lost a holder is looked at by the next sweep.
    CREATE TABLE file_holders (kind TEXT NOT NULL, holder INTEGER NOT NULL, name TEXT NOT NULL,
      PRIMARY KEY (kind, holder, name));
    CREATE INDEX file_holders_by_name ON file_holders (name);
    CREATE TABLE released_files (name TEXT NOT NULL);
    CREATE TRIGGER file_released AFTER DELETE ON file_holders
      BEGIN INSERT INTO released_files VALUES (old.name); END;
  `);
  // A holder's number may point into any of five tables, which a foreign key can't express, so
  // triggers do the cascade. Deleting account 4 deletes its item 9; items_release_files then
  // removes the rows of ('items', 9), and file_released notes their names. The kinds must match
  // the Holder type, and a later migration replaces items_release_files by that name.
  for (const kind of ['accounts', 'items', 'messages', 'workflows', 'runs'])
    db.script(`CREATE TRIGGER ${kind}_release_files AFTER DELETE ON ${kind}
      BEGIN DELETE FROM file_holders WHERE kind = '${kind}' AND holder = old.id; END`);
}
