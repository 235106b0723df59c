import { useEffect } from 'react';
import { useKeybindingsStore } from '../../actions/keybindings-store.ts';
import { BatchCommand } from '../../editor/command.ts';
import { InsertElementCommand } from '../../editor/commands/insert-element.ts';
import { AddMediaAssetCommand } from '../../editor/commands/media-assets.ts';
import type { EditorCore } from '../../editor/core.ts';
import { useEditor } from '../../editor/use-editor.ts';
import { isTyping } from '../../lib/dom.ts';
import { type MediaUploadResult, showMediaUploadToast } from '../../media/media-upload-toast.ts';
import { type NewMediaAsset, processMediaAssets } from '../../media/process-media-assets.ts';
import { buildElementFromAsset } from '../../model/elements/builders.ts';
import type { MediaTime } from '../../model/time/types.ts';

/** Files in the system's clipboard become clips at the playhead; without any, the editor's own clipboard does. */
export function usePasteMedia(): void {
  const editor = useEditor();
  useEffect(() => {
    const paste = (event: ClipboardEvent) => {
      const isBehindDialog = useKeybindingsStore.getState().overlayDepth > 0;
      if (isBehindDialog || isTyping()) return;
      event.preventDefault();
      const files = [...(event.clipboardData?.files ?? [])].filter(({ type }) =>
        /^(image|video|audio)\//.test(type),
      );
      if (files.length === 0) editor.clipboard.paste();
      else void pasteFiles(editor, files);
    };
    window.addEventListener('paste', paste);
    return () => window.removeEventListener('paste', paste);
  }, [editor]);
}

async function pasteFiles(editor: EditorCore, files: readonly File[]): Promise<void> {
  const projectId = editor.project.getActive().metadata.id;
  const run = async (): Promise<MediaUploadResult> => {
    const assets = await processMediaAssets({ files });
    if (editor.project.getActiveOrNull()?.metadata.id !== projectId) {
      throw new Error('The project was closed before the pasted files had been read.');
    }
    const startTime = editor.playback.getCurrentTime();
    for (const asset of assets) placeAsset(editor, { projectId, asset, startTime });
    return { uploadedCount: assets.length, assetNames: assets.map(({ name }) => name) };
  };
  await showMediaUploadToast({ filesCount: files.length, promise: run }).catch((error: unknown) => {
    console.error('The pasted files could not be imported', error); // the notice has told the user
  });
}

/** File and clip are one step of the history. */
function placeAsset(
  editor: EditorCore,
  input: { projectId: string; asset: NewMediaAsset; startTime: MediaTime },
): void {
  const { asset, startTime } = input;
  const add = new AddMediaAssetCommand(input);
  const insert = new InsertElementCommand({
    element: buildElementFromAsset({ asset: { ...asset, id: add.getAssetId() }, startTime }),
    placement: { mode: 'auto', trackType: asset.type === 'audio' ? 'audio' : 'video' },
  });
  editor.command.execute({ command: new BatchCommand([add, insert]) });
}
