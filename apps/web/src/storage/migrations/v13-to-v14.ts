import { RecordMigration } from './migration.ts';
import { isRecord, numberOr, type StoredRecord, without } from './record.ts';
import { mapMasks } from './walk.ts';

/** The line of a split mask is placed like other masks: by x and y from the middle. */
export class V13toV14Migration extends RecordMigration {
  readonly from = 13;
  readonly to = 14;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapMasks(project, (mask) => {
      if (mask.type !== 'split') return mask;
      const params = isRecord(mask.params) ? mask.params : {};
      const distance = numberOr(params.position, 0.5) - 0.5;
      const angle = (numberOr(params.rotation, 0) * Math.PI) / 180;
      const x = distance * Math.cos(angle);
      const y = distance * Math.sin(angle);
      return { ...mask, params: { ...without(params, 'position'), x, y } };
    });
  }
}
