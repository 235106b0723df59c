import { RecordMigration } from './migration.ts';
import type { StoredRecord } from './record.ts';
import { mapMasks } from './walk.ts';

/** The drawn mask is called "freeform". */
export class V30toV31Migration extends RecordMigration {
  readonly from = 30;
  readonly to = 31;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapMasks(project, (mask) => (mask.type === 'custom' ? { ...mask, type: 'freeform' } : mask));
  }
}
