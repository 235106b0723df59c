import { deleteDatabase, IndexedDBAdapter } from '../indexed-db.ts';
import { DamagedProjectError } from '../project-check.ts';
import { inTurn } from '../turns.ts';
import type { StorageMigration } from './migration.ts';
import { getProjectId, getVersion, isRecord, isText, type StoredRecord } from './record.ts';

export const PROJECTS_STORE = { dbName: 'video-editor-projects', storeName: 'projects', version: 1 };
const projects = new IndexedDBAdapter<StoredRecord>(PROJECTS_STORE);

/** What the migration dialog shows. */
export interface MigrationState {
  readonly isMigrating: boolean;
  readonly fromVersion: number | null;
  readonly toVersion: number | null;
  readonly projectName: string | null;
}

export const NO_MIGRATION: MigrationState = {
  isMigrating: false,
  fromVersion: null,
  toVersion: null,
  projectName: null,
};

/** The dialog stays at least this long, so that it can be read. */
const SHORTEST_MS = 1000;

type Migrations = readonly StorageMigration[];

export interface MigrationRun {
  readonly migrations: Migrations;
  readonly onProgress?: (state: MigrationState) => void;
}

/**
 * Brings every stored project to the newest format. One run at a time, across windows too: a second one would
 * find the sources of the first steps gone and write empty timelines over good ones. A project that cannot be
 * migrated stays at the last version that was stored, and fails only when it is opened.
 */
export async function runStorageMigrations(run: MigrationRun): Promise<{ migratedCount: number }> {
  const { migrations, onProgress } = run;
  let startedAt: number | undefined;
  try {
    return await inTurn('project-migrations', async () => {
      await deleteOldDatabase();
      const toVersion = Math.max(...migrations.map(({ to }) => to));
      let migratedCount = 0;
      for (const project of (await projects.getAllReadable()).values) {
        const fromVersion = getVersion(project);
        if (!getProjectId({ project }) || fromVersion >= toVersion) continue;
        startedAt ??= performance.now();
        onProgress?.({ isMigrating: true, fromVersion, toVersion, projectName: getName(project) });
        migratedCount += (await migrate(project, migrations)).storedSteps;
      }
      return { migratedCount };
    });
  } finally {
    if (startedAt !== undefined) await sleep(startedAt + SHORTEST_MS - performance.now());
    onProgress?.(NO_MIGRATION);
  }
}

/** The stored project in the newest format; tries the migration again where it failed before. */
export async function readMigratedProject(input: {
  id: string;
  migrations: Migrations;
}): Promise<StoredRecord | null> {
  const { id, migrations } = input;
  const newest = Math.max(...migrations.map(({ to }) => to));
  const stored = await projects.get(id).catch((cause: unknown) => {
    throw new DamagedProjectError({ cause });
  });
  if (!stored || getVersion(stored) >= newest) return stored;
  return inTurn('project-migrations', async () => {
    const project = await projects.get(id);
    if (!project) return null;
    const outcome = await migrate(project, migrations);
    if (getVersion(outcome.project) >= newest) return outcome.project;
    throw new Error('이 프로젝트를 새 형식으로 바꾸지 못했어요. 저장된 내용은 그대로 남아 있어요.', {
      cause: outcome.failure,
    });
  });
}

interface Outcome {
  /** The project as it is stored now. */
  readonly project: StoredRecord;
  readonly storedSteps: number;
  readonly failure?: unknown;
}

async function migrate(stored: StoredRecord, migrations: Migrations): Promise<Outcome> {
  const projectId = getProjectId({ project: stored }) ?? '';
  let project = stored;
  let version = getVersion(project);
  let storedSteps = 0;
  try {
    for (const migration of migrations.toSorted((a, b) => a.from - b.from)) {
      if (migration.from !== version) continue;
      const result = await migration.run({ projectId, project });
      if (result.skipped && !result.reason?.startsWith('already')) throw new Error(result.reason);
      if (!result.skipped) {
        await projects.set({ key: projectId, value: result.project });
        project = result.project;
        storedSteps++;
        await migration.afterStored?.({ projectId, project });
      }
      version = migration.to;
    }
    return { project, storedSteps };
  } catch (failure) {
    console.error(`Project ${projectId} could not be migrated from version ${version}`, failure);
    return { project, storedSteps, failure };
  }
}

function getName({ metadata, name }: StoredRecord): string | null {
  if (isRecord(metadata) && isText(metadata.name)) return metadata.name;
  return isText(name) ? name : null;
}

let isOldDatabaseDeleted = false;

/** An earlier application kept notes here that nothing reads any more. */
async function deleteOldDatabase(): Promise<void> {
  if (isOldDatabaseDeleted) return;
  isOldDatabaseDeleted = true;
  await deleteDatabase({ dbName: 'video-editor-meta', canFinishLater: true }).catch(() => {});
}

const sleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
