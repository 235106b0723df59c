import { floatToFrameRate } from '../../model/time/frame-rate.ts';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import { RecordMigration } from './migration.ts';
import { isFiniteNumber, isRecord, type StoredRecord } from './record.ts';
import { mapTimes } from './times.ts';

/** Times count in ticks, not in seconds, and frame rates are fractions. */
export class V22toV23Migration extends RecordMigration {
  readonly from = 22;
  readonly to = 23;

  protected upgrade(project: StoredRecord): StoredRecord {
    const converted = mapTimes(project, (seconds) => Math.round(seconds * TICKS_PER_SECOND));
    const { settings } = project;
    if (!isRecord(settings) || !isFiniteNumber(settings.fps) || settings.fps <= 0) return converted;
    return { ...converted, settings: { ...settings, fps: floatToFrameRate(settings.fps) } };
  }
}
