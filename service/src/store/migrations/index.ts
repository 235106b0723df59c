/*
 * Brings a database up to the present layout by running, in order, the migrations it hasn't been
 * through, and refuses one that has been through more than are known here.
 */
import type { Database } from '../database.ts';
import { createTables } from './001-tables.ts';
import { takeOverJson } from './002-json-records.ts';
import { addSampleTicket } from './003-sample-ticket.ts';
import { nameViewers } from './004-viewers.ts';
import { releaseUploads } from './005-uploads.ts';

/** Only ever added to: a database remembers how many of them it has been through. */
const MIGRATIONS: readonly ((db: Database, dataFolder: string) => void)[] = [
  createTables,
  takeOverJson,
  addSampleTicket,
  nameViewers,
  releaseUploads,
];

export function migrate(db: Database, dataFolder: string): void {
  // A new database says 0. At 3 of 5, slice(3) below runs the fourth and the fifth.
  const done = db.value<number>('PRAGMA user_version') ?? 0;
  if (done > MIGRATIONS.length) throw new Error(`The records in ${dataFolder} are of a newer service.`);
  if (done === MIGRATIONS.length) return;
  // The count is written in the same transaction, so a failing migration leaves both records and
  // count as they were.
  db.transaction(() => {
    for (const migration of MIGRATIONS.slice(done)) migration(db, dataFolder);
    db.script(`PRAGMA user_version = ${MIGRATIONS.length}`);
  });
}
