import { toast } from 'sonner';
import { twoDisplayFrames } from '../lib/display-frames.ts';

export interface MediaUploadResult {
  readonly uploadedCount: number;
  readonly assetNames: readonly string[];
}

const nameAssets = (count: number) => (count === 1 ? 'media asset' : 'media assets');

function describeResult({ uploadedCount, assetNames }: MediaUploadResult): string {
  if (uploadedCount === 0) return 'No media assets were uploaded';
  if (uploadedCount > 1) return `${uploadedCount} media assets have been uploaded`;
  return `${assetNames[0] || '1 media asset'} has been uploaded`;
}

/** One notice that follows an import from its start to its result. Work given as a function starts once it shows. */
export function showMediaUploadToast<Result extends MediaUploadResult>(input: {
  filesCount: number;
  promise: Promise<Result> | (() => Promise<Result>);
}): Promise<Result> {
  const { filesCount, promise } = input;
  const work = typeof promise === 'function' ? twoDisplayFrames().then(promise) : promise;
  toast.promise(work, {
    loading: `Uploading ${nameAssets(filesCount)}...`,
    success: describeResult,
    error: `Failed to upload ${nameAssets(filesCount)}`,
  });
  return work;
}
