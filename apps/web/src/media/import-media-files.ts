import { toast } from 'sonner';
import type { Editor } from '../editor/editor.ts';
import { holdPage } from '../lib/hold-page.ts';
import type { MediaAsset } from '../model/project/types.ts';
import { type MediaUploadResult, showMediaUploadToast } from './media-upload-toast.ts';
import { processMediaAssets } from './process-media-assets.ts';

/** Brings files into the open project, one after the other, and tells the user how it went. */
export async function importMediaFiles(input: {
  editor: Pick<Editor, 'project' | 'media'>;
  files: readonly File[];
  onProgress?: (state: { progress: number }) => void;
  /** Called for each file as soon as the project has it. */
  onStored?: (asset: MediaAsset) => void;
}): Promise<void> {
  const { editor, files, onProgress, onStored } = input;
  if (files.length === 0) return;
  const projectId = editor.project.getActiveOrNull()?.metadata.id;
  if (!projectId) {
    toast.error('열린 프로젝트가 없어요');
    return;
  }
  const run = async (): Promise<MediaUploadResult> => {
    const assetNames: string[] = [];
    for (const asset of await processMediaAssets({ files, onProgress })) {
      const stored = await editor.media.addMediaAsset({ projectId, asset });
      if (!stored) continue;
      assetNames.push(stored.name);
      onStored?.(stored);
    }
    return { uploadedCount: assetNames.length, assetNames };
  };
  const filesCount = files.length;
  await holdPage(() => showMediaUploadToast({ filesCount, promise: run })).catch((error: unknown) => {
    console.error('The import failed', error); // the notice has told the user
  });
}
