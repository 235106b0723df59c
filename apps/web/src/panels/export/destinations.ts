import { toast } from 'sonner';
import type { Editor } from '../../editor/editor.ts';
import { downloadBlob, hasArrived } from '../../lib/download.ts';
import { processMediaAssets } from '../../media/process-media-assets.ts';
import { saveToTavoLibrary } from '../../media/tavo-bridge.ts';

/** A finished film. It belongs to the project it was made of, whatever is open by then. */
export interface Film {
  readonly editor: Pick<Editor, 'media'>;
  readonly projectId: string;
  readonly file: File;
  /** Without its extension. */
  readonly stem: string;
  /** The address of a picture. */
  readonly cover: string | null;
}

export interface Destination {
  readonly setting: 'toFile' | 'toMedia' | 'toLibrary';
  readonly name: string;
  /** Ends when the film is there; fails with a text for the user. */
  send(film: Film): Promise<void>;
}

export const TO_FILE: Destination = { setting: 'toFile', name: '파일', send: download };
export const DESTINATIONS: readonly Destination[] = [
  TO_FILE,
  { setting: 'toMedia', name: '편집기 미디어', send: addToMedia },
  { setting: 'toLibrary', name: 'TAVO 라이브러리', send: saveToLibrary },
];

async function download({ file }: Film): Promise<void> {
  const id = toast.loading('파일로 저장 중…');
  const isThere = await hasArrived(downloadBlob({ blob: file, filename: file.name }));
  toast.dismiss(id);
  if (isThere) return;
  throw new Error('영상이 파일로 저장되지 않았어요. 저장을 취소했거나 디스크 공간이 부족할 수 있어요.');
}

async function addToMedia({ editor, projectId, file, cover }: Film): Promise<void> {
  const id = toast.loading('편집기 미디어에 담는 중…');
  try {
    const assets = await processMediaAssets({ files: [file] });
    const stored = await Promise.all(
      assets.map((asset) =>
        editor.media.addMediaAsset({ projectId, asset: { ...asset, ...(cover && { thumbnailUrl: cover }) } }),
      ),
    );
    if (stored.length > 0 && stored.every(Boolean)) return;
  } catch (error) {
    console.error('The exported film could not be added to the media', error);
  } finally {
    toast.dismiss(id);
  }
  throw new Error('내보낸 영상을 편집기 미디어에 담지 못했어요.');
}

async function saveToLibrary({ file, stem, cover }: Film): Promise<void> {
  const id = toast.loading('TAVO 라이브러리에 저장 중…');
  try {
    await saveToTavoLibrary({ file, name: stem, ...(cover && { thumbnailDataUrl: cover }) });
    toast.success('라이브러리에 저장했어요 — Studio 에서 확인하세요.', { id });
  } catch (error) {
    toast.dismiss(id);
    throw error;
  }
}
