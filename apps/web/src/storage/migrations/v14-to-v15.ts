/*
 * Gives stickers without a stored size the default of 200 by 200.
 */
import { RecordMigration } from './migration.ts';
import type { StoredRecord } from './record.ts';
import { mapElements } from './walk.ts';

/** Stickers know their own size. */
export class V14toV15Migration extends RecordMigration {
  readonly from = 14;
  readonly to = 15;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapElements(project, (element) => {
      const { type, intrinsicWidth, intrinsicHeight } = element;
      // Both numbers are needed: a sticker with only a width gets both values replaced, not just
      // the missing height.
      const hasSize = typeof intrinsicWidth === 'number' && typeof intrinsicHeight === 'number';
      return type === 'sticker' && !hasSize
        ? { ...element, intrinsicWidth: 200, intrinsicHeight: 200 }
        : element;
    });
  }
}
