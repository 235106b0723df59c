import { toast } from 'sonner';
import { getMediaTypeFromFile } from '../model/project/media-type.ts';
import type { MediaAsset } from '../model/project/types.ts';
import { formatStorageBytes } from '../storage/quota.ts';
import { storageService } from '../storage/storage-service.ts';
import { MEDIA_READERS } from './media-readers.ts';

export type NewMediaAsset = Omit<MediaAsset, 'id'>;

/**
 * Turns files into assets for the media manager, which gives them their ids and stores them. A file that can't be
 * used is left out; the user hears why, and the others go on.
 */
export async function processMediaAssets(input: {
  files: Iterable<File>;
  /** Whole percents. */
  onProgress?: (state: { progress: number }) => void;
}): Promise<NewMediaAsset[]> {
  const files = [...input.files];
  const assets: NewMediaAsset[] = [];
  for (const file of files) {
    const asset = await processFile(file);
    if (!asset) continue;
    assets.push(asset);
    await new Promise((resolve) => setTimeout(resolve)); // lets the page answer its user between two files
    input.onProgress?.({ progress: Math.round((assets.length / files.length) * 100) });
  }
  return assets;
}

async function processFile(file: File): Promise<NewMediaAsset | null> {
  const type = getMediaTypeFromFile({ file });
  if (!type) {
    toast.error(`Unsupported file type: ${file.name}`);
    return null;
  }
  try {
    if (!(await fits(file))) return null;
    const details = await MEDIA_READERS[type](file);
    return details && { name: file.name, type, file, url: URL.createObjectURL(file), ...details };
  } catch (error) {
    console.error(`${file.name} could not be imported`, error);
    toast.error(`Failed to process ${file.name}`);
    return null;
  }
}

async function fits({ name, size }: File): Promise<boolean> {
  const { canStore, availableBytes } = await storageService.canStoreFile({ size });
  if (canStore) return true;
  const [needed, room] = [size, availableBytes ?? 0].map((bytes) => formatStorageBytes({ bytes }));
  toast.error(`Not enough browser storage for ${name}`, {
    description: `File size is ${needed}, but only ${room} is safely available in browser storage.`,
  });
  return false;
}
