import { roundMediaTime } from '../../model/time/media-time.ts';
import { type MigrationResult, StorageMigration, upgradeRecord } from './migration.ts';
import type { StoredRecord } from './record.ts';
import { mapTimes } from './times.ts';

const STEP = { from: 27, to: 28 };

export const transformProjectV27ToV28 = ({ project }: { project: StoredRecord }): MigrationResult =>
  upgradeRecord(project, STEP, (record) => mapTimes(record, (time) => roundMediaTime({ time })));

/** Ticks are whole. */
export class V27toV28Migration extends StorageMigration {
  readonly from = STEP.from;
  readonly to = STEP.to;

  async run({ project }: { project: StoredRecord }): Promise<MigrationResult> {
    return transformProjectV27ToV28({ project });
  }
}
