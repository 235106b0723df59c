import { RecordMigration } from './migration.ts';
import { numberOr, type StoredRecord } from './record.ts';
import { mapElements } from './walk.ts';

/** Clips know how long their source is. */
export class V7toV8Migration extends RecordMigration {
  readonly from = 7;
  readonly to = 8;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapElements(project, (element) => {
      const { type, trimStart, duration, trimEnd, sourceDuration } = element;
      if ((type !== 'video' && type !== 'audio') || typeof sourceDuration === 'number') return element;
      const parts = [trimStart, duration, trimEnd].map((part) => numberOr(part, 0));
      return { ...element, sourceDuration: parts.reduce((sum, part) => sum + part) };
    });
  }
}
