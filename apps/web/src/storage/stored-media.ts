/** A project's media: the bytes of each asset are one file, its description is one record under the same id. */
import { MEDIA_TYPES } from '../model/project/media-type.ts';
import type { MediaAsset } from '../model/project/types.ts';
import { IndexedDBAdapter } from './indexed-db.ts';
import { isFiniteNumber, isText, type StoredRecord } from './migrations/record.ts';
import { OPFSAdapter } from './opfs.ts';
import {
  isStorageQuotaExceededError,
  readFreeDiskBytes,
  STORAGE_RESERVE_BYTES,
  StorageQuotaExceededError,
} from './quota.ts';
import { svgWithType } from './svg.ts';
import { inTurn } from './turns.ts';

/**
 * The record leaves out `file`, whose bytes go to OPFS, and `url`, an object URL that ends with
 * the page that made it; `loadDescribedAsset` brings both back.
 */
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

/**
 * Each project has a database and a directory of its own, so clearing one leaves the others alone.
 * Changing either name would cut the page off from what is already stored under it.
 */
export const mediaDatabaseOf = (projectId: string) => `video-editor-media-${projectId}`;
/**
 * Serves as the OPFS directory and also as the lock name, so that work on one asset and work on
 * all of them meet at the same lock.
 */
const filesOf = (projectId: string) => `media-files-${projectId}`;

export const getProjectMediaAdapters = ({ projectId }: { projectId: string }) => ({
  mediaMetadataAdapter: new IndexedDBAdapter<StoredMediaMetadata>({
    dbName: mediaDatabaseOf(projectId),
    storeName: 'media-metadata',
  }),
  mediaAssetsAdapter: new OPFSAdapter(filesOf(projectId)),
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

export const describeAsset = ({ file, url: _, ...asset }: MediaAsset): StoredMediaMetadata => ({
  ...asset,
  size: file.size,
  lastModified: file.lastModified,
});

/**
 * The file is written before its record. Loading starts from the record, so a page that ends
 * between the two steps leaves an unlisted file, not a description without its bytes.
 */
export function saveMediaAsset(input: { projectId: string; mediaAsset: MediaAsset }): Promise<void> {
  const { projectId, mediaAsset } = input;
  const { id, file } = mediaAsset;
  const { mediaMetadataAdapter, mediaAssetsAdapter } = getProjectMediaAdapters({ projectId });
  return workOnAsset({ projectId, id }, async () => {
    // Of several files, each may have fitted alone.
    if (file.size > (await readFreeDiskBytes()) - STORAGE_RESERVE_BYTES) {
      // Thrown before anything is written, so there is nothing to undo. A file exactly as large as
      // the free space less the reserve still passes.
      throw new StorageQuotaExceededError({ requiredBytes: file.size });
    }
    try {
      await mediaAssetsAdapter.set({ key: id, value: file });
      await mediaMetadataAdapter.set({ key: id, value: describeAsset(mediaAsset) });
    } catch (error) {
      // An asset that was stored before keeps its file.
      const isStored = await mediaMetadataAdapter.get(id).catch(() => null);
      // A failure of this clean-up is swallowed, so that the caller hears of the error that
      // stopped the save.
      if (!isStored) await mediaAssetsAdapter.remove(id).catch(() => {});
      // Running out of room in either store ends in the same error, which carries the file's size;
      // other errors go on unchanged.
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
  const { values } = await getProjectMediaAdapters({ projectId }).mediaMetadataAdapter.getAllReadable();
  // Damaged records and records without a file come back as null and are filtered out below, but
  // an error thrown for one asset rejects the whole list.
  const assets = await Promise.all(values.map((one) => loadDescribedAsset(projectId, one)));
  return assets.filter((asset) => asset !== null);
}

/**
 * The id becomes a file name, so it must be one plain path segment: `a.mp4` passes, while an empty
 * id, `.a`, `../a` and `a/b` don't.
 */
const FILE_NAME = /^[^./\\][^/\\]*$/;
const isAmount = (value: unknown) => isFiniteNumber(value) && value >= 0;
const isFlag = (value: unknown) => typeof value === 'boolean';

/** What an asset can do without. */
const DETAILS = Object.entries({
  thumbnailUrl: isText,
  duration: isAmount,
  firstTimestamp: isAmount,
  width: isAmount,
  height: isAmount,
  fps: isAmount,
  hasAudio: isFlag,
  ephemeral: isFlag,
} satisfies Record<Exclude<keyof MediaAsset, 'id' | 'name' | 'type' | 'file' | 'url'>, unknown>);

/** Null for a damaged one; a damaged detail is only left out. */
function readDescription(stored: StoredRecord): Omit<MediaAsset, 'file' | 'url'> | null {
  const { id, name } = stored;
  const type = MEDIA_TYPES.find((one) => one === stored.type);
  if (!isText(id) || !FILE_NAME.test(id) || !isText(name) || !type) return null;
  // A detail that fails its test adds no entry, so its key is absent instead of undefined: a
  // duration of -1 beside a width of 640 leaves only the width.
  const details = DETAILS.flatMap(([field, isSound]) =>
    isSound(stored[field]) ? [[field, stored[field]]] : [],
  );
  // Built from known fields alone, so `size`, `lastModified` and whatever else the record holds
  // stay behind.
  return { id, name, type, ...Object.fromEntries(details) };
}

async function loadDescribedAsset(
  projectId: string,
  stored: StoredMediaMetadata,
): Promise<MediaAsset | null> {
  const asset = readDescription({ ...stored });
  if (!asset) return null;
  const file = await getProjectMediaAdapters({ projectId }).mediaAssetsAdapter.get(asset.id);
  if (!file) return null;
  // Only the URL is made from the retyped blob; the `file` of the asset stays as it was read.
  const picture = asset.type === 'image' && !file.type ? await svgWithType(file) : file;
  // Each load makes a new URL, which keeps its blob alive until it is revoked or the page ends, so
  // whoever receives the asset has to release it.
  return { ...asset, file, url: URL.createObjectURL(picture) };
}

export function deleteMediaAsset({ projectId, id }: AssetAddress): Promise<void> {
  const { mediaMetadataAdapter, mediaAssetsAdapter } = getProjectMediaAdapters({ projectId });
  // Waits its turn behind a save of the same asset, which could otherwise write its record after
  // the removal.
  return workOnAsset({ projectId, id }, async () => {
    await Promise.all([mediaAssetsAdapter.remove(id), mediaMetadataAdapter.remove(id)]);
  });
}

export function deleteProjectMedia({ projectId }: { projectId: string }): Promise<void> {
  const { mediaMetadataAdapter, mediaAssetsAdapter } = getProjectMediaAdapters({ projectId });
  // Holds the project's lock alone: a save still under way would put a file or a record back after
  // the clearing.
  return workOnAllAssets(projectId, async () => {
    await Promise.all([mediaMetadataAdapter.clear(), mediaAssetsAdapter.clear()]);
  });
}
