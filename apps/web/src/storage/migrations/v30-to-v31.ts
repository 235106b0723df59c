import { RecordMigration } from './migration.ts';
import { isRecord, type StoredRecord } from './record.ts';
import { mapMasks } from './walk.ts';

/** Masks of old projects name their place "x" and "y", which nothing reads any more: they would jump to the middle. */
function placeMask(mask: StoredRecord): StoredRecord {
  const { params } = mask;
  if (!isRecord(params) || typeof params.x !== 'number' || typeof params.y !== 'number') return mask;
  return { ...mask, params: { centerX: params.x, centerY: params.y, ...params } };
}

/** The drawn mask is called "freeform". */
export class V30toV31Migration extends RecordMigration {
  readonly from = 30;
  readonly to = 31;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapMasks(project, (mask) =>
      placeMask(mask.type === 'custom' ? { ...mask, type: 'freeform' } : mask),
    );
  }
}
