import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

export interface Account {
  readonly user_id: string;
  readonly nickname: string;
  readonly role: 'user' | 'admin' | 'teacher' | 'viewer';
  readonly email: string;
  readonly password: string;
  readonly credits: number;
}

export interface Session {
  /** SHA-256 of the cookie's value: a copied data folder signs nobody in. */
  readonly tokenHash: string;
  readonly user_id: string;
  readonly expires: number;
}

/** `file:NAME` in outputs stands for a stored file; replies turn it into its address. */
export interface StoredGeneration {
  readonly id: number;
  readonly user_id: string;
  readonly modality: string;
  readonly model_id: string;
  readonly prompt: string;
  readonly params: Readonly<Record<string, unknown>>;
  readonly outputs: readonly string[];
  readonly session_id: string;
  readonly folder_id: number | null;
  readonly workflow_id: string;
  readonly created_at: string;
}

export interface Data {
  readonly accounts: readonly Account[];
  readonly sessions: readonly Session[];
  readonly generations: readonly StoredGeneration[];
}

const EMPTY: Data = { accounts: [], sessions: [], generations: [] };

/** All records in one file, replaced whole, so that a crash leaves the old or the new one. */
export class Store {
  readonly filesFolder: string;
  readonly #file: string;
  #data: Data;

  constructor(folder: string) {
    this.filesFolder = join(folder, 'files');
    this.#file = join(folder, 'data.json');
    mkdirSync(this.filesFolder, { recursive: true, mode: 0o700 });
    this.#data = existsSync(this.#file)
      ? { ...EMPTY, ...(JSON.parse(readFileSync(this.#file, 'utf8')) as Partial<Data>) }
      : EMPTY;
  }

  get data(): Data {
    return this.#data;
  }

  change(changes: Partial<Data>): void {
    const next = { ...this.#data, ...changes };
    const beside = `${this.#file}.new`;
    writeFileSync(beside, JSON.stringify(next), { mode: 0o600 });
    renameSync(beside, this.#file);
    this.#data = next;
  }

  /** Keeps a file under a name that nobody can guess. */
  saveFile(bytes: Buffer, extension: string): string {
    const name = `${randomBytes(16).toString('hex')}.${extension}`;
    writeFileSync(join(this.filesFolder, name), bytes, { mode: 0o600 });
    return name;
  }
}
