/*
 * Opens the records and the stored files of one data folder. The tables must be migrated before
 * the sweep reads them. A second store on the same folder would empty the first one's work folder.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { ServiceSettings } from '../base/settings.ts';
import { Database } from './database.ts';
import { Files } from './files.ts';
import { migrate } from './migrations/index.ts';

/** All that the service keeps. */
export interface Store {
  readonly db: Database;
  readonly files: Files;
}

export function openStore({
  dataFolder,
  publicOrigin,
}: Pick<ServiceSettings, 'dataFolder' | 'publicOrigin'>): Store {
  mkdirSync(dataFolder, { recursive: true, mode: 0o700 });
  const db = new Database(join(dataFolder, 'records.db'));
  migrate(db, dataFolder);
  const files = new Files(db, dataFolder, publicOrigin);
  // Deletes files that were released earlier but not yet swept.
  files.sweep();
  return { db, files };
}
