import { RecordMigration } from './migration.ts';
import { isRecord, type StoredRecord } from './record.ts';
import { sortIntoSceneTracks } from './scene-tracks.ts';
import { mapScenes } from './walk.ts';

/** Some projects of the last versions still hold their tracks as a list, or as a record of its positions. */
export class V25toV26Migration extends RecordMigration {
  readonly from = 25;
  readonly to = 26;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapScenes(project, (scene) => {
      const tracks = isRecord(scene.tracks) ? scene.tracks : {};
      if (Array.isArray(tracks.overlay) && Array.isArray(tracks.audio)) return scene;
      return { ...scene, tracks: sortIntoSceneTracks(Object.values(tracks).flat()) };
    });
  }
}
