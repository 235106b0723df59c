/*
 * Works out the project's duration from its main scene and stores it in the metadata, replacing a
 * value already there.
 */
import { RecordMigration } from './migration.ts';
import { isRecord, numberOr, type StoredRecord } from './record.ts';

const recordsIn = (list: unknown): StoredRecord[] => (Array.isArray(list) ? list.filter(isRecord) : []);

/** The project list shows a duration without reading the timeline. */
export class V2toV3Migration extends RecordMigration {
  readonly from = 2;
  readonly to = 3;

  protected upgrade(project: StoredRecord): StoredRecord {
    const scenes = recordsIn(project.scenes);
    const mainScene = scenes.find(({ isMain }) => isMain === true) ?? scenes[0];
    // An element from 2 with a length of 3.5 ends at 5.5; the latest end becomes the duration.
    const ends = recordsIn(mainScene?.tracks)
      .flatMap(({ elements }) => recordsIn(elements))
      .map(({ startTime, duration }) => numberOr(startTime, 0) + numberOr(duration, 0));
    const metadata = isRecord(project.metadata) ? project.metadata : {};
    // The leading 0 covers an empty timeline, for which Math.max would give -Infinity.
    return { ...project, metadata: { ...metadata, duration: Math.max(0, ...ends) } };
  }
}
