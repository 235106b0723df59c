/** A project's media: the bytes of each asset are one file, its description is one record under the same id. */
import type { MediaAsset } from '../model/project/types.ts';
import { IndexedDBAdapter } from './indexed-db.ts';
import { OPFSAdapter } from './opfs.ts';
import { isStorageQuotaExceededError, StorageQuotaExceededError } from './quota.ts';
import { svgWithType } from './svg.ts';
import { inTurn } from './turns.ts';

export interface StoredMediaMetadata extends Omit<MediaAsset, 'file' | 'url'> {
  /** Bytes of the file. */
  readonly size: number;
  /** Milliseconds since 1970. */
  readonly lastModified: number;
}

export interface AssetAddress {
  projectId: string;
  id: string;
}

export const getProjectMediaAdapters = ({ projectId }: { projectId: string }) => ({
  mediaMetadataAdapter: new IndexedDBAdapter<StoredMediaMetadata>({
    dbName: `video-editor-media-${projectId}`,
    storeName: 'media-metadata',
  }),
  mediaAssetsAdapter: new OPFSAdapter(`media-files-${projectId}`),
});

/** Work on one asset keeps its order; work on different assets of a project overlaps. */
export const workOnAsset = <Result>(
  { projectId, id }: AssetAddress,
  task: () => Promise<Result>,
): Promise<Result> =>
  inTurn(filesOf(projectId), () => inTurn(`${filesOf(projectId)}/${id}`, task), { shared: true });

/** Waits for all work on the project's assets, and keeps new work waiting. */
export const workOnAllAssets = (projectId: string, task: () => Promise<void>): Promise<void> =>
  inTurn(filesOf(projectId), task);

const filesOf = (projectId: string) => `media-files-${projectId}`;

export const describeAsset = ({ file, url: _, ...asset }: MediaAsset): StoredMediaMetadata => ({
  ...asset,
  size: file.size,
  lastModified: file.lastModified,
});

export function saveMediaAsset(input: { projectId: string; mediaAsset: MediaAsset }): Promise<void> {
  const { projectId, mediaAsset } = input;
  const { id, file } = mediaAsset;
  const { mediaMetadataAdapter, mediaAssetsAdapter } = getProjectMediaAdapters({ projectId });
  return workOnAsset({ projectId, id }, async () => {
    try {
      await mediaAssetsAdapter.set({ key: id, value: file });
      await mediaMetadataAdapter.set({ key: id, value: describeAsset(mediaAsset) });
    } catch (error) {
      // An asset that was stored before keeps its file.
      const isStored = await mediaMetadataAdapter.get(id).catch(() => null);
      if (!isStored) await mediaAssetsAdapter.remove(id).catch(() => {});
      if (!isStorageQuotaExceededError({ error })) throw error;
      throw new StorageQuotaExceededError({ requiredBytes: file.size, cause: error });
    }
  });
}

/** Null unless both the file and its description are there. */
export async function loadMediaAsset({ projectId, id }: AssetAddress): Promise<MediaAsset | null> {
  const description = await getProjectMediaAdapters({ projectId }).mediaMetadataAdapter.get(id);
  return description && loadDescribedAsset(projectId, description);
}

export async function loadAllMediaAssets({ projectId }: { projectId: string }): Promise<MediaAsset[]> {
  const descriptions = await getProjectMediaAdapters({ projectId }).mediaMetadataAdapter.getAll();
  const assets = await Promise.all(descriptions.map((one) => loadDescribedAsset(projectId, one)));
  return assets.filter((asset) => asset !== null);
}

async function loadDescribedAsset(
  projectId: string,
  { size: _, lastModified: __, ...asset }: StoredMediaMetadata,
): Promise<MediaAsset | null> {
  const file = await getProjectMediaAdapters({ projectId }).mediaAssetsAdapter.get(asset.id);
  if (!file) return null;
  const picture = asset.type === 'image' && !file.type ? await svgWithType(file) : file;
  return { ...asset, file, url: URL.createObjectURL(picture) };
}

export function deleteMediaAsset({ projectId, id }: AssetAddress): Promise<void> {
  const { mediaMetadataAdapter, mediaAssetsAdapter } = getProjectMediaAdapters({ projectId });
  return workOnAsset({ projectId, id }, async () => {
    await Promise.all([mediaAssetsAdapter.remove(id), mediaMetadataAdapter.remove(id)]);
  });
}

export function deleteProjectMedia({ projectId }: { projectId: string }): Promise<void> {
  const { mediaMetadataAdapter, mediaAssetsAdapter } = getProjectMediaAdapters({ projectId });
  return workOnAllAssets(projectId, async () => {
    await Promise.all([mediaMetadataAdapter.clear(), mediaAssetsAdapter.clear()]);
  });
}
