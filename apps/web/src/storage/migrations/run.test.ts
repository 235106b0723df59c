/*
 * Runs the list of migrations against an in-memory IndexedDB and checks what is stored afterwards,
 * what progress is reported and when the old timeline database disappears. The tests write records
 * straight into the projects store, call runStorageMigrations or readMigratedProject, and read the
 * versions back. They share that store, so it is emptied before each test; spies are undone after
 * each one.
 */
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { latestVersions, version1, version1Timeline, version2 } from '../../../testing/old-projects.ts';
import { IndexedDBAdapter } from '../indexed-db.ts';
import { migrations } from './index.ts';
import type { StoredRecord } from './record.ts';
import { type MigrationState, PROJECTS_STORE, readMigratedProject, runStorageMigrations } from './run.ts';

const projects = new IndexedDBAdapter(PROJECTS_STORE);
const timeline = new IndexedDBAdapter({ dbName: 'video-editor-timelines-v1', storeName: 'timeline' });

/**
 * Keyed by the record's own id, because readMigratedProject looks a project up by that key.
 */
const store = async (...records: StoredRecord[]) => {
  for (const record of records) await projects.set({ key: String(record.id), value: { ...record } });
};
const storedVersions = async () =>
  Object.fromEntries((await projects.getAll()).map(({ id, version }) => [id, version]));
const hasOldTimeline = async () =>
  (await indexedDB.databases()).some(({ name }) => name === 'video-editor-timelines-v1');

/** The disk is full whenever a record like this is written. */
function refuseToWrite(isRefused: (record: StoredRecord) => boolean) {
  // Taken before the spy is set: the mock calls this one, and would call itself without end if it
  // looked put up again.
  const put = IDBObjectStore.prototype.put;
  // A function and not an arrow, since the real put must run on the object store it was called on.
  return vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (
    this: IDBObjectStore,
    record,
  ) {
    if (isRefused(record)) throw new DOMException('The disk is full.', 'QuotaExceededError');
    return put.call(this, record);
  });
}

beforeEach(async () => {
  // migrate logs each failure with console.error, which the full disk below brings about on
  // purpose.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await projects.clear();
});
afterEach(() => vi.restoreAllMocks());

test('reports each project that is behind, and leaves the others alone', async () => {
  const [behind, newest] = [latestVersions[4], latestVersions[6]];
  // Version 35 lies above the newest step, 31, so the run passes over it and must not lower it.
  await store({ ...behind }, { ...newest }, { id: 'future', version: 35 });
  const reports: MigrationState[] = [];
  const startedAt = performance.now();
  const run = () => runStorageMigrations({ migrations, onProgress: (state) => reports.push(state) });

  // Counts stored steps, not projects: one project went from 29 to 30 to 31.
  expect(await run()).toEqual({ migratedCount: 2 });
  // A little under the 1000 ms of SHORTEST_MS, so that a timer firing slightly early does not fail
  // the test.
  expect(performance.now() - startedAt).toBeGreaterThan(990); // long enough to read the dialog
  const idle = { isMigrating: false, fromVersion: null, toVersion: null, projectName: null };
  expect(reports).toEqual([
    { isMigrating: true, fromVersion: 29, toVersion: 31, projectName: 'Film v29' },
    idle,
  ]);
  expect(await storedVersions()).toEqual({ v29: 31, v31: 31, future: 35 });

  // Nothing is behind now, so no start time is set and the run ends without the wait; it still
  // reports the idle state once.
  expect(await run()).toEqual({ migratedCount: 0 });
  expect(reports.slice(2)).toEqual([idle]);
});

test('a project that looks newer than its version is converted all the same', async () => {
  // Records of the shape of version 2 under lower version numbers, and one that already has a
  // duration, which V2toV3 works out anew.
  await store(
    { ...version2, id: 'a', version: 0 },
    { ...version2, id: 'b', version: 1 },
    { ...version2, id: 'c', metadata: { ...version2.metadata, duration: 3.5 } },
  );
  await runStorageMigrations({ migrations });
  expect(await storedVersions()).toEqual({ a: 31, b: 31, c: 31 });
  const durations = (await projects.getAll()).map(({ metadata }) => (metadata as StoredRecord).duration);
  expect(durations).toEqual([420_000, 420_000, 420_000]);
});

test('a project that cannot be stored stops no other, and keeps its old timeline', async () => {
  await store(version1, version2);
  await timeline.set({ key: 'timeline', value: version1Timeline });
  // Refuses only the first write of v1, from version 1 to 2. The step is computed but not stored,
  // so afterStored is not reached.
  const fullDisk = refuseToWrite(({ id, version }) => id === 'v1' && version === 2);
  const reports: MigrationState[] = [];
  await runStorageMigrations({ migrations, onProgress: (state) => reports.push(state) });

  expect(await storedVersions()).toEqual({ v1: 1, v2: 31 });
  expect(await hasOldTimeline()).toBe(true);
  expect(reports.at(-1)?.isMigrating).toBe(false);
  // Opening the project tries the migration again, and the disk is still full. Part of the message
  // is enough for a match.
  await expect(readMigratedProject({ id: 'v1', migrations })).rejects.toThrow('새 형식으로 바꾸지 못했어요');

  fullDisk.mockRestore();
  // Starts again from version 1, which works only because the old timeline is still there to be
  // read.
  const opened = await readMigratedProject({ id: 'v1', migrations });
  // The empty object matches whatever the second element holds, but the list must have exactly
  // two.
  expect(opened).toMatchObject({
    version: 31,
    scenes: [{ tracks: { main: { elements: [{ id: 'e1' }, {}] } } }],
  });
  expect(await hasOldTimeline()).toBe(false);
});

test('two runs at once migrate a project once', async () => {
  await store(version1);
  await timeline.set({ key: 'timeline', value: version1Timeline });
  const run = () => runStorageMigrations({ migrations });
  const counts = await Promise.all([run(), run()]);
  // The second run waits for its turn, then reads the project at version 31. The first stored all
  // 30 steps from 1 to 31.
  expect(counts).toEqual([{ migratedCount: 30 }, { migratedCount: 0 }]);
  const [project] = await projects.getAll();
  // Both elements are still there: no second pass has read the deleted timeline and stored an
  // empty one.
  expect(project).toMatchObject({
    scenes: [{ tracks: { main: { elements: [{ id: 'e1' }, { id: 'e2' }] } } }],
  });
});
