import { RecordMigration } from './migration.ts';
import { isFiniteNumber, isRecord, type StoredRecord } from './record.ts';

/** The blur of a background is counted in finer steps. */
export class V20toV21Migration extends RecordMigration {
  readonly from = 20;
  readonly to = 21;

  protected upgrade(project: StoredRecord): StoredRecord {
    const { settings } = project;
    if (!isRecord(settings) || !isRecord(settings.background)) return project;
    const { type, blurIntensity: old } = settings.background;
    if (type !== 'blur') return project;
    const blurIntensity = isFiniteNumber(old) ? old * 5 : 50;
    return {
      ...project,
      settings: { ...settings, background: { ...settings.background, blurIntensity } },
    };
  }
}
