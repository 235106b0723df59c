import { RecordMigration } from './migration.ts';
import { isRecord, type StoredRecord } from './record.ts';

/** A canvas has a preset size or one of its own. */
export class V18toV19Migration extends RecordMigration {
  readonly from = 18;
  readonly to = 19;

  protected upgrade(project: StoredRecord): StoredRecord {
    const { settings } = project;
    if (!isRecord(settings)) return project;
    return { ...project, settings: { ...settings, canvasSizeMode: 'preset', lastCustomCanvasSize: null } };
  }
}
