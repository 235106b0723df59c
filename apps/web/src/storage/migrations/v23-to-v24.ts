import { RecordMigration } from './migration.ts';
import type { StoredRecord } from './record.ts';
import { sortIntoSceneTracks } from './scene-tracks.ts';
import { mapScenes } from './walk.ts';

/** The main track stands between the overlay tracks and the audio tracks. */
export class V23toV24Migration extends RecordMigration {
  readonly from = 23;
  readonly to = 24;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapScenes(project, (scene) =>
      Array.isArray(scene.tracks) ? { ...scene, tracks: sortIntoSceneTracks(scene.tracks) } : scene,
    );
  }
}
