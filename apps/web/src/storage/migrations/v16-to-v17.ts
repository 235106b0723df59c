/*
 * Adds the stroke position "center" to masks that have none. A text already there is kept, and
 * masks without params are left alone.
 */
import { RecordMigration } from './migration.ts';
import { isRecord, isText, type StoredRecord } from './record.ts';
import { mapMasks } from './walk.ts';

/** A mask's stroke lies inside, on or outside its edge. */
export class V16toV17Migration extends RecordMigration {
  readonly from = 16;
  readonly to = 17;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapMasks(project, (mask) =>
      isRecord(mask.params) && !isText(mask.params.strokeAlign)
        ? { ...mask, params: { ...mask.params, strokeAlign: 'center' } }
        : mask,
    );
  }
}
