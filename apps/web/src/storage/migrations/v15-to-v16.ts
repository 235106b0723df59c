/*
 * Renames the track type "sticker" to "graphic"; the elements on the track keep their own type.
 */
import { RecordMigration } from './migration.ts';
import type { StoredRecord } from './record.ts';
import { mapTracks } from './walk.ts';

/** Stickers share their tracks with graphics. */
export class V15toV16Migration extends RecordMigration {
  readonly from = 15;
  readonly to = 16;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapTracks(project, (track) => (track.type === 'sticker' ? { ...track, type: 'graphic' } : track));
  }
}
