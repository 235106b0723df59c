import { RecordMigration } from './migration.ts';
import { isRecord, type StoredRecord, textOr } from './record.ts';
import { mapElements } from './walk.ts';

/** A text's background can be switched off. */
export class V8toV9Migration extends RecordMigration {
  readonly from = 8;
  readonly to = 9;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapElements(project, (element, track) => {
      const { background } = element;
      if (track.type !== 'text' || element.type !== 'text') return element;
      if (!isRecord(background) || typeof background.enabled === 'boolean') return element;
      const enabled = textOr(background.color, 'transparent') !== 'transparent';
      return { ...element, background: { ...background, enabled } };
    });
  }
}
