/*
 * Ties importing and listing together in the media tab. Files from the picker or a drop go through
 * useFileUpload to importMediaFiles, and the assets then come back through the editor and are
 * passed to AssetList. The overlay covers the tab while files are dragged over it or while there
 * is nothing to list, and shows the progress of an import.
 */
import { useMemo, useState } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { cn } from '../../../lib/cn.ts';
import { importMediaFiles } from '../../../media/import-media-files.ts';
import { MediaDragOverlay } from '../../../media/media-drag-overlay.tsx';
import { isFramed, pickFromLibrary } from '../../../media/tavo-bridge.ts';
import { useFileUpload } from '../../../media/use-file-upload.ts';
import { PanelView } from '../panel-view.tsx';
import { AssetList } from './asset-list.tsx';
import { MediaHeader } from './media-header.tsx';

/** The imported files of the open project. */
export function MediaView() {
  const editor = useEditor();
  const assets = useEditor(({ media }) => media.getAssets());
  // Ephemeral assets stay in the editor but out of the list. The memo keeps the array the same
  // while the assets are, so the list does not sort again on every progress step.
  const listed = useMemo(() => assets.filter(({ ephemeral }) => !ephemeral), [assets]);
  const [progress, setProgress] = useState(0);
  /** Files can be dropped while others are still being read. */
  const [importCount, setImportCount] = useState(0);
  const isProcessing = importCount > 0;

  const { isDragOver, openFilePicker, fileInputProps, dragProps } = useFileUpload({
    accept: 'image/*,video/*,audio/*',
    multiple: true,
    // Two overlapping imports take the count from 0 to 2 and back, and the buttons stay off until
    // the last one ends; a plain flag would be cleared by the first. The updates work on the
    // current count, as the one seen before the await may be old.
    onFilesSelected: async (files) => {
      setProgress(0);
      setImportCount((count) => count + 1);
      await importMediaFiles({ editor, files, onProgress: (state) => setProgress(state.progress) });
      setImportCount((count) => count - 1);
    },
  });
  // An empty list keeps the drop zone open without any drag. The list's flex class goes when the
  // list is hidden, because a display class can override the hidden attribute.
  const isDropZone = isDragOver || listed.length === 0;

  return (
    <PanelView
      title="자산"
      actions={<MediaHeader isDisabled={isProcessing} onImport={openFilePicker} />}
      className={cn(isDragOver && 'bg-primary/5')}
      contentClassName={cn('flex flex-col', isDropZone ? 'h-full' : 'min-h-full')}
      {...dragProps}
    >
      <input {...fileInputProps} />
      <MediaDragOverlay
        isVisible={isDropZone}
        isProcessing={isProcessing}
        progress={progress}
        onClick={isFramed() ? pickFromLibrary : openFilePicker}
        hint={isFramed() ? '클릭해 라이브러리에서 선택 — 영상·사진·오디오를 끌어다 놓아도 돼요' : undefined}
      />
      {/* Only hidden, so that files dragged across cost neither the selection nor the filter. */}
      <div hidden={isDropZone} className={cn(!isDropZone && 'flex grow flex-col')}>
        <AssetList listed={listed} />
      </div>
    </PanelView>
  );
}
