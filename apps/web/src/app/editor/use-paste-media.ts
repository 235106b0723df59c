import { useEffect } from 'react';
import { useKeybindingsStore } from '../../actions/keybindings-store.ts';
import { BatchCommand } from '../../editor/command.ts';
import { InsertElementCommand } from '../../editor/commands/insert-element.ts';
import { AddMediaAssetCommand } from '../../editor/commands/media-assets.ts';
import type { EditorCore } from '../../editor/core.ts';
import { useEditor } from '../../editor/use-editor.ts';
import { isTyping } from '../../lib/dom.ts';
import { importMediaFiles } from '../../media/import-media-files.ts';
import type { NewMediaAsset } from '../../media/process-media-assets.ts';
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

function pasteFiles(editor: EditorCore, files: readonly File[]): Promise<void> {
  let startTime: MediaTime | undefined;
  return importMediaFiles({
    editor,
    files,
    place: (input) => {
      startTime ??= editor.playback.getCurrentTime();
      return placeAsset(editor, { ...input, startTime });
    },
  });
}

/** File and clip are one step of the history. */
function placeAsset(
  editor: EditorCore,
  input: { projectId: string; asset: NewMediaAsset; startTime: MediaTime },
): Promise<boolean> {
  const { asset, startTime } = input;
  const add = new AddMediaAssetCommand(input);
  const insert = new InsertElementCommand({
    element: buildElementFromAsset({ asset: { ...asset, id: add.getAssetId() }, startTime }),
    placement: { mode: 'auto', trackType: asset.type === 'audio' ? 'audio' : 'video' },
  });
  editor.command.execute({ command: new BatchCommand([add, insert]) });
  return add.whenStored();
}
