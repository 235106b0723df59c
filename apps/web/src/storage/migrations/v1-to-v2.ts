/*
 * Turns a flat project into one with separate metadata and settings, and copies the timelines from
 * their own databases into the scenes. The run only reads those databases; the caller stores the
 * result and then calls afterStored, which deletes them. Swapping these two would lose the
 * timelines if storing failed. Missing or malformed fields get defaults.
 */
import { deleteDatabase } from '../indexed-db.ts';
import {
  convertLegacyTracks,
  readLegacyTracks,
  readMediaTypes,
  timelineDatabasesOf,
} from './legacy-tracks.ts';
import { type MigrationResult, reasonToSkip, StorageMigration, skip } from './migration.ts';
import { isRecord, isText, mapRecords, numberOr, type StoredRecord, textOr } from './record.ts';

interface Input {
  projectId: string;
  project: StoredRecord;
}

/** Metadata and settings become records of their own, and the scenes take in their timelines. */
export class V1toV2Migration extends StorageMigration {
  readonly from = 1;
  readonly to = 2;

  async run({ projectId, project }: Input): Promise<MigrationResult> {
    const reason = reasonToSkip(project, this);
    if (reason) return skip(project, reason);
    // Has to come before the main scene is looked up: filled scenes are new objects, and
    // withBookmarks recognises the main scene by identity.
    const scenes = await withTimelines(projectId, Array.isArray(project.scenes) ? project.scenes : []);
    const mainScene = findMainScene(scenes);
    const { currentSceneId } = project;
    // Old projects kept these fields at the top level, so the project itself is the source where
    // metadata or settings is no record.
    return {
      project: {
        ...project,
        metadata: convertMetadata(projectId, isRecord(project.metadata) ? project.metadata : project),
        scenes: withBookmarks(scenes, mainScene, project.bookmarks),
        currentSceneId: isText(currentSceneId) && currentSceneId ? currentSceneId : textOr(mainScene?.id, ''),
        settings: convertSettings(isRecord(project.settings) ? project.settings : project),
        version: this.to,
      },
      skipped: false,
    };
  }

  /** Only now: until the new record is stored, these databases hold the only copy of the timelines. */
  async afterStored({ projectId, project }: Input): Promise<void> {
    const sceneIds = sceneRecords(project.scenes).flatMap(({ id }) => (isText(id) ? id : []));
    const deletions = timelineDatabasesOf(projectId, sceneIds).map((dbName) =>
      deleteDatabase({ dbName, canFinishLater: true }),
    );
    // A database that cannot be deleted is left behind. A rejection would make migrate stop here,
    // although the new record is already stored.
    await Promise.allSettled(deletions);
  }
}

const sceneRecords = (scenes: unknown): StoredRecord[] =>
  Array.isArray(scenes) ? scenes.filter(isRecord) : [];

/**
 * An empty list counts as no tracks, so the scene is filled from its old timeline.
 */
const hasTracks = ({ tracks }: StoredRecord) =>
  isRecord(tracks) && !(Array.isArray(tracks) && tracks.length === 0);

async function withTimelines(projectId: string, scenes: readonly unknown[]): Promise<unknown[]> {
  // Scenes that already have tracks keep them, and so do scenes without a text id.
  const empty = sceneRecords(scenes).filter((scene) => isText(scene.id) && !hasTracks(scene));
  const tracks = await Promise.all(empty.map((scene) => readLegacyTracks(projectId, scene)));
  const mediaTypes = await readMediaTypes(projectId, tracks.flat());
  // Keyed by the scene object, not its id, so two scenes with the same id stay apart. Promise.all
  // keeps the order, so tracks[index] belongs to this scene.
  const filled = new Map<unknown, StoredRecord>(
    empty.map((scene, index) => [
      scene,
      { ...scene, tracks: convertLegacyTracks(tracks[index] ?? [], mediaTypes) },
    ]),
  );
  // Goes through the full list, so order and entries that are no records survive.
  return scenes.map((scene) => filled.get(scene) ?? scene);
}

function findMainScene(scenes: readonly unknown[]): StoredRecord | undefined {
  const named = sceneRecords(scenes).filter(({ id }) => isText(id));
  // The first scene marked as main, else the first with a text id, else undefined.
  return named.find(({ isMain }) => isMain === true) ?? named[0];
}

/** Bookmarks belonged to the project; now they belong to its main scene. */
function withBookmarks(scenes: unknown[], mainScene: StoredRecord | undefined, bookmarks: unknown): unknown {
  if (!Array.isArray(bookmarks) || bookmarks.length === 0) return scenes;
  return mapRecords(scenes, (scene) => {
    const hasOwn = Array.isArray(scene.bookmarks) && scene.bookmarks.length > 0;
    // Bookmarks that a scene already has win over those of the project. Without a main scene, each
    // scene lacking its own gets them.
    return hasOwn || (mainScene && scene !== mainScene) ? scene : { ...scene, bookmarks };
  });
}

function toDateText(value: unknown): string {
  // IndexedDB can store Date objects as they are. The check for NaN is needed because toISOString
  // throws on an invalid date; such a date becomes the present time.
  if (value instanceof Date && !Number.isNaN(value.getTime())) return value.toISOString();
  return textOr(value, new Date().toISOString());
}

const convertMetadata = (projectId: string, source: StoredRecord): StoredRecord => ({
  id: textOr(source.id, projectId),
  name: textOr(source.name, ''),
  thumbnail: textOr(source.thumbnail, undefined),
  createdAt: toDateText(source.createdAt),
  updatedAt: toDateText(source.updatedAt),
});

const convertSettings = (source: StoredRecord): StoredRecord => ({
  fps: numberOr(source.fps, 30),
  canvasSize: convertSize(isRecord(source.canvasSize) ? source.canvasSize : {}),
  background: convertBackground(
    isRecord(source.background)
      ? source.background
      : { type: source.backgroundType, color: source.backgroundColor, blurIntensity: source.blurIntensity },
  ),
  originalCanvasSize: null,
});

/**
 * Each side has its own default: a width of 1280 without a height gives 1280 by 1080.
 */
const convertSize = ({ width, height }: StoredRecord) => ({
  width: numberOr(width, 1920),
  height: numberOr(height, 1080),
});

/**
 * Anything but a blur becomes a colour, black if none is given; only the fields of the chosen kind
 * are kept.
 */
const convertBackground = ({ type, color, blurIntensity }: StoredRecord) =>
  type === 'blur'
    ? { type, blurIntensity: numberOr(blurIntensity, 10) }
    : { type: 'color', color: textOr(color, '#000000') };
