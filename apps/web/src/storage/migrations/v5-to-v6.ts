import { RecordMigration } from './migration.ts';
import type { StoredRecord } from './record.ts';
import { mapScenes } from './walk.ts';

/** Bookmarks are records, not bare times. */
export class V5toV6Migration extends RecordMigration {
  readonly from = 5;
  readonly to = 6;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapScenes(project, (scene) =>
      Array.isArray(scene.bookmarks)
        ? {
            ...scene,
            bookmarks: scene.bookmarks.map((bookmark) =>
              typeof bookmark === 'number' ? { time: bookmark } : bookmark,
            ),
          }
        : scene,
    );
  }
}
