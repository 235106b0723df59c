/*
 * Turns projects into IndexedDB records and back, with dates as ISO text and without the buffers
 * of audio elements. What loads projects first waits for one migration run that the whole page
 * shares, then rebuilds them from the records field by field. Opening a single project throws when
 * it is too new or damaged, the list of metadata shows such projects as far as it can, and loading
 * all of them leaves them out. Saving, deleting, counting and the search for media go to the store
 * without waiting for migrations.
 */
import { getProjectDurationFromScenes } from '../model/project/scenes.ts';
import type { Project, ProjectMetadata, Scene, SceneTracks } from '../model/project/types.ts';
import { roundMediaTime, ZERO_MEDIA_TIME } from '../model/time/media-time.ts';
import type { MediaTime } from '../model/time/types.ts';
import type { Bookmark } from '../model/timeline/types.ts';
import { IndexedDBAdapter } from './indexed-db.ts';
import { CURRENT_PROJECT_VERSION, migrations } from './migrations/index.ts';
import {
  getProjectId,
  getVersion,
  isFiniteNumber,
  isRecord,
  isText,
  type StoredRecord,
  textOr,
} from './migrations/record.ts';
import {
  type MigrationRun,
  PROJECTS_STORE,
  readMigratedProject,
  runStorageMigrations,
} from './migrations/run.ts';
import { DamagedProjectError, isViewState, isWholeProject } from './project-check.ts';

type WithTextDates<Dated> = Omit<Dated, 'createdAt' | 'updatedAt'> & {
  /** ISO 8601, UTC. */
  readonly createdAt: string;
  readonly updatedAt: string;
};

export type StoredScene = WithTextDates<Scene>;

/**
 * The id stands both here and in `metadata`; `toStored` fills both from the same value.
 */
export interface StoredProject extends Omit<Project, 'metadata' | 'scenes'> {
  readonly id: string;
  readonly metadata: WithTextDates<ProjectMetadata>;
  readonly scenes: readonly StoredScene[];
}

const adapter = new IndexedDBAdapter(PROJECTS_STORE);

/**
 * Holds the promise and not a flag, so that callers who arrive during the run wait for its end
 * too.
 */
let migrationsPromise: Promise<unknown> | undefined;

/**
 * Waits until the projects of the profile have been brought to the current format, once for each page. The first
 * caller hears how far it is.
 */
export async function ensureMigrations(input: Pick<MigrationRun, 'onProgress'> = {}): Promise<void> {
  migrationsPromise ??= runStorageMigrations({ migrations, ...input });
  await migrationsPromise;
}

/**
 * Copies the audio tracks and their elements to drop `buffer`, so the project in use keeps its
 * own. The other tracks are shared with the input, not copied.
 */
export const stripAudioBuffers = ({ tracks }: { tracks: SceneTracks }): SceneTracks => ({
  ...tracks,
  audio: tracks.audio.map((track) => ({
    ...track,
    elements: track.elements.map(({ buffer: _, ...element }) => element),
  })),
});

/**
 * `toISOString` throws on an invalid date; `readDate` keeps such dates out of the projects that
 * are loaded here.
 */
const withTextDates = <Dated extends { createdAt: Date; updatedAt: Date }>(dated: Dated) => ({
  ...dated,
  createdAt: dated.createdAt.toISOString(),
  updatedAt: dated.updatedAt.toISOString(),
});

/**
 * Fields are picked by name, so a new optional field of a project, its metadata or a scene is
 * dropped on saving, without a type error, until it is added here and to the matching reader.
 */
function toStored(project: Project): StoredProject {
  const { metadata, scenes, currentSceneId, settings, version, timelineViewState } = project;
  const { id, name, thumbnail, createdAt, updatedAt } = metadata;
  // A stored duration of 0 is kept; only a missing one is worked out from the scenes.
  const duration = metadata.duration ?? getProjectDurationFromScenes({ scenes });
  return {
    id,
    metadata: withTextDates({ id, name, thumbnail, duration, createdAt, updatedAt }),
    scenes: scenes.map(({ id, name, isMain, tracks, bookmarks, createdAt, updatedAt }) =>
      withTextDates({
        id,
        name,
        isMain,
        tracks: stripAudioBuffers({ tracks }),
        bookmarks,
        createdAt,
        updatedAt,
      }),
    ),
    currentSceneId,
    settings,
    version,
    timelineViewState,
  };
}

export async function saveProject({ project }: { project: Project }): Promise<void> {
  await adapter.set({ key: project.metadata.id, value: { ...toStored(project) } });
}

/** Gives what stores a project at once while its page is taken away, and what closes that way again. */
export async function openLastSave() {
  // Opened ahead of time, because a page that is being taken away can't count on getting past an
  // `await`. `save` then builds the record and hands it over in one synchronous call.
  const writer = await adapter.openLastWriter();
  return {
    save: ({ project }: { project: Project }) =>
      writer.set({ key: project.metadata.id, value: { ...toStored(project) } }),
    close: writer.close,
  };
}

/** Some scenes of old projects have no dates. */
function readDate(value: unknown, otherwise = new Date(0)): Date {
  const date = value instanceof Date || isText(value) ? new Date(value) : otherwise;
  // Text that can't be parsed gives a Date whose time is NaN, and `toISOString` would throw on it
  // at the next save.
  return Number.isNaN(date.getTime()) ? otherwise : date;
}

/**
 * Gives a list of one bookmark or none, so that `flatMap` in `readScenes` drops the unreadable
 * ones.
 */
function readBookmark(value: unknown): Bookmark[] {
  // A bookmark may also be a bare number, its time: 12 is read like `{ time: 12 }`.
  if (isFiniteNumber(value)) return [{ time: roundMediaTime({ time: value }) }];
  if (!isRecord(value) || !isFiniteNumber(value.time)) return [];
  const { time, note, color, duration } = value;
  // Spreading `false` adds nothing, so an optional field that fails its test is absent, while the
  // bookmark stays.
  return [
    {
      time: roundMediaTime({ time }),
      ...(isText(note) && { note }),
      ...(isText(color) && { color }),
      ...(isFiniteNumber(duration) && { duration: roundMediaTime({ time: duration }) }),
    },
  ];
}

/**
 * `tracks` passes through as stored. `readProject` gets records that `isWholeProject` has
 * accepted, but the list of metadata doesn't check, so there this may throw on a damaged scene.
 */
const readScenes = (scenes: unknown): Scene[] =>
  (Array.isArray(scenes) ? (scenes as StoredScene[]) : []).map((scene) => ({
    id: scene.id,
    name: scene.name,
    isMain: scene.isMain,
    tracks: scene.tracks,
    bookmarks: Array.isArray(scene.bookmarks) ? scene.bookmarks.flatMap(readBookmark) : [],
    createdAt: readDate(scene.createdAt),
    updatedAt: readDate(scene.updatedAt),
  }));

/**
 * Takes the scenes as a function for two reasons: they are read only when no duration is stored,
 * and a scene that can't be read then throws inside the `try`.
 */
function readDuration(duration: unknown, scenes: () => readonly Scene[]): MediaTime {
  if (isFiniteNumber(duration)) return roundMediaTime({ time: duration });
  try {
    return getProjectDurationFromScenes({ scenes: scenes() });
  } catch {
    return ZERO_MEDIA_TIME; // one damaged timeline must not hide the list of projects
  }
}

/** The oldest projects have no metadata record, but the same fields. */
function readMetadata(record: StoredRecord, scenes: () => readonly Scene[]): ProjectMetadata {
  const metadata = isRecord(record.metadata) ? record.metadata : record;
  // Read first because it stands in for a missing `createdAt`. With neither, both become the start
  // of 1970, which puts the project at the end of the list.
  const updatedAt = readDate(metadata.updatedAt);
  return {
    id: getProjectId({ project: record }) ?? '',
    name: textOr(metadata.name, ''),
    thumbnail: textOr(metadata.thumbnail, undefined),
    duration: readDuration(metadata.duration, scenes),
    createdAt: readDate(metadata.createdAt, updatedAt),
    updatedAt,
  };
}

/**
 * Expects a record that has passed `isWholeProject`, since `settings` and `version` are taken over
 * unchecked. A view state that fails its own test is dropped without giving up the project.
 */
function readProject(record: StoredRecord): Project {
  const scenes = readScenes(record.scenes);
  const { settings, version, timelineViewState } = record as unknown as StoredProject;
  return {
    metadata: readMetadata(record, () => scenes),
    scenes,
    currentSceneId: textOr(record.currentSceneId, ''),
    settings,
    version,
    timelineViewState: isViewState(timelineViewState) ? timelineViewState : undefined,
  };
}

/** Fails for a project that is damaged, or not in the current format: saving it would lose what isn't understood. */
export async function loadProject({ id }: { id: string }): Promise<{ project: Project } | null> {
  await ensureMigrations();
  const record = await readMigratedProject({ id, migrations });
  if (!isRecord(record?.metadata)) return null;
  // Comes before the check for damage: a newer format may not fit that check, and the user would
  // be told of damage instead of an update.
  if (getVersion(record) > CURRENT_PROJECT_VERSION) {
    throw new Error('더 새로운 버전에서 만든 프로젝트예요. 앱을 업데이트한 뒤에 열어 주세요.');
  }
  if (!isWholeProject(record)) throw new DamagedProjectError();
  return { project: readProject(record) };
}

/**
 * Positive when `b` is newer, which sorts it first: times of 100 for `a` and 200 for `b` give 100.
 */
const newestFirst = (a: ProjectMetadata, b: ProjectMetadata) => b.updatedAt.getTime() - a.updatedAt.getTime();
const isOld = (record: StoredRecord) => getVersion(record) < CURRENT_PROJECT_VERSION;

/** A project that could not be migrated is listed all the same: opening it tells why. */
const isListed = (record: StoredRecord) =>
  isRecord(record.metadata) || (isOld(record) && isText(record.name));

export async function loadAllProjectsMetadata(): Promise<ProjectMetadata[]> {
  await ensureMigrations();
  const { values, unreadableKeys } = await adapter.getAllReadable();
  // Records that can't be read are listed by key under a fixed title. They carry no dates, so they
  // sort last.
  return values
    .concat(unreadableKeys.map((id) => ({ id, metadata: { name: '읽을 수 없는 프로젝트' } })))
    .filter(isListed)
    .map((record) => readMetadata(record, () => readScenes(record.scenes)))
    .sort(newestFirst);
}

export async function loadAllProjects(): Promise<Project[]> {
  await ensureMigrations();
  const { values } = await adapter.getAllReadable();
  // Old, newer and damaged projects are left out silently here, where `loadProject` would throw.
  // The version is tested first, so `isWholeProject` sees only the current format.
  return values
    .filter((record) => isRecord(record.metadata) && getVersion(record) === CURRENT_PROJECT_VERSION)
    .filter(isWholeProject)
    .map(readProject)
    .sort((a, b) => newestFirst(a.metadata, b.metadata));
}

/** The media that the clips of a stored project show, whatever state the rest of it is in. */
export async function listNamedMedia({ id }: { id: string }): Promise<Set<unknown>> {
  const named = new Set<unknown>();
  const search = (value: unknown) => {
    if (!isRecord(value)) return;
    // Objects without a `mediaId` add `undefined`, so ask the set with `has` and don't rely on its
    // size.
    named.add(value.mediaId);
    for (const field of Object.values(value)) search(field);
  };
  // Takes the record as it is, neither migrated nor checked, so the media of a project that can't
  // be opened are found too. Without a record the set is empty.
  search(await adapter.get(id));
  return named;
}

/**
 * Removes the record alone; the project's media are stored apart and go with `deleteProjectMedia`.
 */
export const deleteProject = ({ id }: { id: string }): Promise<void> => adapter.remove(id);
export const deleteAllProjects = (): Promise<void> => adapter.clear();
/**
 * Doesn't apply `isListed`, so the number can differ from the length of the list.
 */
export const countProjects = async (): Promise<number> => (await adapter.list()).length;
