import { RecordMigration } from './migration.ts';
import { isText, type StoredRecord, withFields } from './record.ts';
import { mapElements } from './walk.ts';

const WEIGHTS = ['100', '200', '300', '400', '500', '600', '700', '800', '900'];

function convertWeight(weight: unknown): unknown {
  if (!isText(weight) && typeof weight !== 'number') return weight;
  const name = String(weight).trim().toLowerCase();
  if (isText(weight) && name === 'normal') return '400';
  if (isText(weight) && name === 'bold') return '700';
  return WEIGHTS.includes(name) ? name : weight;
}

/** Text weights are "100" to "900". */
export class V3toV4Migration extends RecordMigration {
  readonly from = 3;
  readonly to = 4;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapElements(project, (element, track) =>
      track.type === 'text' && element.type === 'text'
        ? withFields(element, { fontWeight: convertWeight(element.fontWeight) })
        : element,
    );
  }
}
