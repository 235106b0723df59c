import { RecordMigration } from './migration.ts';
import { isRecord, type StoredRecord, textOr, without } from './record.ts';
import { mapElements } from './walk.ts';

/** A text's background has a shape, not only a colour. */
export class V6toV7Migration extends RecordMigration {
  readonly from = 6;
  readonly to = 7;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapElements(project, (element) => {
      if (element.type !== 'text' || isRecord(element.background)) return element;
      const color = textOr(element.backgroundColor, 'transparent');
      const background = { color, cornerRadius: 0, paddingX: 8, paddingY: 4, offsetX: 0, offsetY: 0 };
      return { ...without(element, 'backgroundColor'), background };
    });
  }
}
