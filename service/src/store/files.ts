import { randomBytes } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Database } from './database.ts';

/** The table of a record that keeps files alive. An account holds those that no other record was made for. */
type Holder = 'accounts' | 'items' | 'messages' | 'workflows' | 'runs';

export interface NewFile {
  readonly bytes: Uint8Array;
  readonly extension: string;
}

const NAMES = /\b[0-9a-f]{32}\.[a-z0-9]{2,5}\b/g;

/** Stored files, under names that nobody can guess. Each lives as long as some record names it. */
export class Files {
  readonly #db: Database;
  readonly #folder: string;
  readonly #workFolder: string;
  readonly #publicOrigin: string;

  constructor(db: Database, dataFolder: string, publicOrigin: string) {
    this.#db = db;
    this.#folder = join(dataFolder, 'files');
    this.#workFolder = join(dataFolder, 'work');
    this.#publicOrigin = publicOrigin;
    rmSync(this.#workFolder, { recursive: true, force: true, maxRetries: 3 });
    for (const folder of [this.#folder, this.#workFolder])
      mkdirSync(folder, { recursive: true, mode: 0o700 });
  }

  /** Nothing for a text that is no name of ours, so a caller's text never leads anywhere else. */
  pathOf(name: string): string | undefined {
    return name.match(NAMES)?.[0] === name ? join(this.#folder, name) : undefined;
  }

  addressOf(name: string): string {
    return `${this.#publicOrigin}/files/${name}`;
  }

  /** Writes the files whole, then the records that name them, in one transaction. If that fails, no file stays. */
  async keep<Result>(files: readonly NewFile[], record: (names: string[]) => Result): Promise<Result> {
    const names: string[] = [];
    try {
      for (const { bytes, extension } of files) {
        const name = `${randomBytes(16).toString('hex')}.${extension}`;
        names.push(name);
        await writeFile(join(this.#folder, name), bytes, { mode: 0o600, flush: true });
      }
      return this.#db.transaction(() => record(names));
    } catch (error) {
      for (const name of names) await rm(join(this.#folder, name), { force: true });
      throw error;
    }
  }

  /** The record holds every file that is named anywhere in the text. */
  hold(kind: Holder, holder: number, text: string): void {
    for (const name of new Set(text.match(NAMES)))
      this.#db.run('INSERT OR IGNORE INTO file_holders VALUES (?, ?, ?)', kind, holder, name);
  }

  /** For a record that has changed: it holds these files and no others. */
  holdOnly(kind: Holder, holder: number, text: string): void {
    this.#db.run('DELETE FROM file_holders WHERE kind = ? AND holder = ?', kind, holder);
    this.hold(kind, holder, text);
  }

  /** Deletes the files that have lost their last holder. Never within a transaction, which could still be undone. */
  sweep(): void {
    if (!this.#db.get('SELECT 1 FROM released_files LIMIT 1')) return;
    const loose = this.#db.all<{ name: string }>(
      'SELECT name FROM released_files WHERE NOT EXISTS (SELECT 1 FROM file_holders WHERE name = released_files.name)',
    );
    try {
      for (const { name } of loose) rmSync(join(this.#folder, name), { force: true });
      this.#db.run('DELETE FROM released_files');
    } catch (error) {
      // Windows keeps a file that is being sent; the next sweep tries again.
      console.error(error);
    }
  }

  /** Lends an empty folder for as long as the work takes. */
  async inWorkFolder<Result>(work: (folder: string) => Promise<Result>): Promise<Result> {
    const folder = await mkdtemp(join(this.#workFolder, 'w'));
    try {
      return await work(folder);
    } finally {
      await rm(folder, { recursive: true, force: true, maxRetries: 3 });
    }
  }
}
