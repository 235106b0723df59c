import { getProjectId, type StoredRecord } from './record.ts';

interface MigrationInput {
  projectId: string;
  project: StoredRecord;
}

export interface MigrationResult {
  readonly project: StoredRecord;
  readonly skipped: boolean;
  /** Why; a reason that begins with "already" says that the record has the newer shape. */
  readonly reason?: string;
}

/** One step of the stored format: takes a project from version `from` to `to`, which is the next one. */
export abstract class StorageMigration {
  abstract readonly from: number;
  abstract readonly to: number;
  abstract run(input: MigrationInput): Promise<MigrationResult>;
  /** Clears up what the new record replaces; called once that record is stored. */
  afterStored?(input: MigrationInput): Promise<void>;
}

export const skip = (project: StoredRecord, reason: string): MigrationResult => ({
  project,
  skipped: true,
  reason,
});

/** From here on a step takes records of exactly its own version. */
const FIRST_STRICT_VERSION = 20;

export function reasonToSkip(
  project: StoredRecord,
  { from, to }: { from: number; to: number },
): string | null {
  const { version } = project;
  if (!getProjectId({ project })) return 'no project id';
  if (from >= FIRST_STRICT_VERSION && typeof version !== 'number') return 'invalid version';
  if (typeof version === 'number' && version >= to) return `already v${to}`;
  return from >= FIRST_STRICT_VERSION && version !== from ? `not v${from}` : null;
}

export function upgradeRecord(
  project: StoredRecord,
  step: { from: number; to: number },
  upgrade: (project: StoredRecord) => StoredRecord,
): MigrationResult {
  const reason = reasonToSkip(project, step);
  if (reason) return skip(project, reason);
  return { project: { ...upgrade(project), version: step.to }, skipped: false };
}

/** A step that looks at nothing but the record. */
export abstract class RecordMigration extends StorageMigration {
  protected abstract upgrade(project: StoredRecord): StoredRecord;

  async run({ project }: MigrationInput): Promise<MigrationResult> {
    return upgradeRecord(project, this, (record) => this.upgrade(record));
  }
}
