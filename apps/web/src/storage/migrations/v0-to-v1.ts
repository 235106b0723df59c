/*
 * Wraps a project without scenes in the scene layout by giving it one main scene, which also
 * becomes the current one.
 */
import { generateUUID } from '../../lib/uuid.ts';
import { type MigrationResult, StorageMigration, skip } from './migration.ts';
import { isRecord, type StoredRecord } from './record.ts';

/** Projects get scenes: one, empty. */
export class V0toV1Migration extends StorageMigration {
  readonly from = 0;
  readonly to = 1;

  async run({ project }: { project: StoredRecord }): Promise<MigrationResult> {
    // The reason must start with "already": migrate then goes on to the next step, while other
    // reasons end the migration as a failure.
    if (Array.isArray(project.scenes) && project.scenes.length > 0)
      return skip(project, 'already has scenes');
    const now = new Date().toISOString();
    // The empty track list matters to V1toV2, which takes it as a sign to read the old timeline
    // for this scene.
    const scene = {
      id: generateUUID(),
      name: 'Main scene',
      isMain: true,
      tracks: [],
      bookmarks: [],
      createdAt: now,
      updatedAt: now,
    };
    const updated = isRecord(project.metadata)
      ? { metadata: { ...project.metadata, updatedAt: now } }
      : { updatedAt: now };
    return {
      project: { ...project, ...updated, scenes: [scene], currentSceneId: scene.id, version: this.to },
      skipped: false,
    };
  }
}
