/*
 * Marks the source audio of video elements as enabled where no boolean is stored, so older films
 * keep their sound; an existing false stays.
 */
import { RecordMigration } from './migration.ts';
import type { StoredRecord } from './record.ts';
import { mapElements } from './walk.ts';

/** The sound of a film can be switched off. */
export class V19toV20Migration extends RecordMigration {
  readonly from = 19;
  readonly to = 20;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapElements(project, (element) =>
      element.type === 'video' && typeof element.isSourceAudioEnabled !== 'boolean'
        ? { ...element, isSourceAudioEnabled: true }
        : element,
    );
  }
}
