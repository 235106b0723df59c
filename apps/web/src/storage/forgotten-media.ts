/**
 * Removing an asset can be undone. So only its description is deleted, and its bytes stay until the project is
 * opened or closed the next time, when no undo can reach them any more.
 */
import type { MediaAsset } from '../model/project/types.ts';
import { hasLostData } from './data-loss.ts';
import {
  type AssetAddress,
  describeAsset,
  getProjectMediaAdapters,
  mediaDatabaseOf,
  workOnAllAssets,
  workOnAsset,
} from './stored-media.ts';
import { listNamedMedia } from './stored-projects.ts';

/** Held, shared with other windows, as long as a removal of this project can still be undone here. */
const undoLock = (projectId: string) => `media-undo-${projectId}`;
const releases = new Map<string, Promise<() => Promise<void>>>();

function keepBytes(projectId: string): Promise<unknown> {
  const release =
    releases.get(projectId) ??
    new Promise<() => Promise<void>>((resolve) => {
      const held = Promise.withResolvers<void>();
      const released = navigator.locks.request(undoLock(projectId), { mode: 'shared' }, () => {
        resolve(() => {
          held.resolve();
          return released;
        });
        return held.promise;
      });
    });
  releases.set(projectId, release);
  return release;
}

export function forgetMediaAsset({ projectId, id }: AssetAddress): Promise<void> {
  const { mediaMetadataAdapter } = getProjectMediaAdapters({ projectId });
  return workOnAsset({ projectId, id }, async () => {
    await keepBytes(projectId);
    await mediaMetadataAdapter.remove(id);
  });
}

export function recallMediaAsset(input: { projectId: string; mediaAsset: MediaAsset }): Promise<void> {
  const { projectId, mediaAsset } = input;
  const { id, file } = mediaAsset;
  const { mediaMetadataAdapter, mediaAssetsAdapter } = getProjectMediaAdapters({ projectId });
  return workOnAsset({ projectId, id }, async () => {
    if (!(await mediaAssetsAdapter.get(id))) await mediaAssetsAdapter.set({ key: id, value: file });
    await mediaMetadataAdapter.set({ key: id, value: describeAsset(mediaAsset) });
  });
}

/**
 * Call it when the project opens and when it closes. It also clears what a crash left of unfinished writes. A file
 * stays if a clip names it, or if its description may have been lost rather than removed.
 */
export function deleteForgottenMedia({ projectId }: { projectId: string }): Promise<void> {
  const { mediaMetadataAdapter, mediaAssetsAdapter } = getProjectMediaAdapters({ projectId });
  return workOnAllAssets(projectId, async () => {
    const release = await releases.get(projectId);
    releases.delete(projectId);
    await release?.();
    await navigator.locks.request(undoLock(projectId), { ifAvailable: true }, async (lock) => {
      if (!lock) return; // another window can still undo a removal: its own call will delete the bytes
      const described = new Set(await mediaMetadataAdapter.list());
      const forgotten = (await mediaAssetsAdapter.list()).filter((name) => !described.has(name));
      if (forgotten.length === 0 || hasLostData(mediaDatabaseOf(projectId))) return;
      const named = await listNamedMedia({ id: projectId });
      for (const name of forgotten) if (!named.has(name)) await mediaAssetsAdapter.remove(name);
    });
  });
}
