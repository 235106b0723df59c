import { toast } from 'sonner';
import type { Editor } from '../editor/editor.ts';
import { rememberOpen } from '../editor/remember-open.ts';
import { holdPage } from '../lib/hold-page.ts';
import type { MediaAsset } from '../model/project/types.ts';
import { type MediaUploadResult, showMediaUploadToast } from './media-upload-toast.ts';
import { type NewMediaAsset, processMediaAssets } from './process-media-assets.ts';

/** Brings files into the open project, one after the other, and tells the user how it went. */
export async function importMediaFiles(input: {
  editor: Pick<Editor, 'project' | 'scenes' | 'media'>;
  files: readonly File[];
  onProgress?: (state: { progress: number }) => void;
  /**
   * Takes each file in place of the media manager, and says whether it was stored. It is asked only while the scene is
   * shown for which the import began; else the file just joins the media of that scene's project.
   */
  place?: (input: { projectId: string; asset: NewMediaAsset }) => Promise<boolean>;
  /** Called for each file as soon as the project has it, if that scene is still shown. */
  onStored?: (asset: MediaAsset) => void;
}): Promise<void> {
  const { editor, files, onProgress, place, onStored } = input;
  if (files.length === 0) return;
  const projectId = editor.project.getActiveOrNull()?.metadata.id;
  if (!projectId) {
    toast.error('열린 프로젝트가 없어요');
    return;
  }
  const isShown = rememberOpen(editor, 'scene');
  const store = async (asset: NewMediaAsset): Promise<boolean> => {
    if (place && isShown()) return place({ projectId, asset });
    const stored = await editor.media.addMediaAsset({ projectId, asset });
    if (stored && isShown()) onStored?.(stored);
    return stored !== null;
  };
  const run = async (): Promise<MediaUploadResult> => {
    const assetNames: string[] = [];
    for (const asset of await processMediaAssets({ files, onProgress })) {
      if (await store(asset)) assetNames.push(asset.name);
      else toast.error(`${asset.name} 파일을 저장하지 못했어요`);
    }
    return { uploadedCount: assetNames.length, assetNames };
  };
  const filesCount = files.length;
  await holdPage(() => showMediaUploadToast({ filesCount, promise: run })).catch((error: unknown) => {
    console.error('The import failed', error); // the notice has told the user
  });
}
