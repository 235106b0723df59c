import { RecordMigration } from './migration.ts';
import { isRecord, isText, type StoredRecord } from './record.ts';
import { mapMasks } from './walk.ts';

const isPoint = (value: unknown): boolean =>
  isRecord(value) &&
  isText(value.id) &&
  ['x', 'y', 'inX', 'inY', 'outX', 'outY'].every((key) => typeof value[key] === 'number');

function readPath(text: string): unknown[] {
  try {
    const points: unknown = JSON.parse(text);
    return Array.isArray(points) ? points.filter(isPoint) : [];
  } catch {
    return [];
  }
}

/** The path of a drawn mask is a list of points, not a text. */
export class V26toV27Migration extends RecordMigration {
  readonly from = 26;
  readonly to = 27;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapMasks(project, (mask) =>
      mask.type === 'custom' && isRecord(mask.params) && isText(mask.params.path)
        ? { ...mask, params: { ...mask.params, path: readPath(mask.params.path) } }
        : mask,
    );
  }
}
