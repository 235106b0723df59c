import { RecordMigration } from './migration.ts';
import type { StoredRecord } from './record.ts';

/** Only the number changed. */
export class V9toV10Migration extends RecordMigration {
  readonly from = 9;
  readonly to = 10;

  protected upgrade(project: StoredRecord): StoredRecord {
    return project;
  }
}
