import { useEffect, useMemo, useState } from 'react';
import { toast } from 'sonner';
import { useEditor } from '../../../editor/use-editor.ts';
import { registerCanceller } from '../../../lib/cancel-registry.ts';
import { cn } from '../../../lib/cn.ts';
import { useCommittedRef } from '../../../lib/use-committed-ref.ts';
import { importMediaFiles } from '../../../media/import-media-files.ts';
import { MediaDragOverlay } from '../../../media/media-drag-overlay.tsx';
import { isFramed, pickFromLibrary } from '../../../media/tavo-bridge.ts';
import { useFileUpload } from '../../../media/use-file-upload.ts';
import { SelectableSurface } from '../../../ui/selectable/selectable-surface.tsx';
import { useSelection } from '../../../ui/selectable/selection-context.ts';
import { useSelectionScope } from '../../../ui/selectable/use-selection-scope.ts';
import { useAssetsPanelStore } from '../assets-panel-store.ts';
import { PanelView } from '../panel-view.tsx';
import { MediaFilterBar } from './media-filter-bar.tsx';
import { MediaHeader } from './media-header.tsx';
import { MediaItem } from './media-item.tsx';
import {
  groupByType,
  MEDIA_TYPE_LABELS,
  type MediaFilter,
  type MediaSection,
  sortAssets,
} from './media-list.ts';
import { useMediaActions } from './use-media-actions.ts';

/** The imported files of the open project. */
export function MediaView() {
  const editor = useEditor();
  const assets = useEditor(({ media }) => media.getAssets());
  const listed = useMemo(() => assets.filter(({ ephemeral }) => !ephemeral), [assets]);
  const [progress, setProgress] = useState<number | null>(null);
  const isProcessing = progress !== null;

  const { isDragOver, openFilePicker, fileInputProps, dragProps } = useFileUpload({
    accept: 'image/*,video/*,audio/*',
    multiple: true,
    onFilesSelected: async (files) => {
      setProgress(0);
      await importMediaFiles({ editor, files, onProgress: (state) => setProgress(state.progress) });
      setProgress(null);
    },
  });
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
        progress={progress ?? 0}
        onClick={isFramed() ? pickFromLibrary : openFilePicker}
        hint={isFramed() ? '클릭해 라이브러리에서 선택 — 영상·사진·오디오를 끌어다 놓아도 돼요' : undefined}
      />
      {/* Only hidden: a drag that entered a card is heard leaving it as long as the card is there. */}
      <div hidden={isDropZone} className={cn(!isDropZone && 'flex grow flex-col')}>
        <MediaList listed={listed} />
      </div>
    </PanelView>
  );
}

function MediaList({ listed }: { listed: MediaSection['assets'] }) {
  const key = useAssetsPanelStore((state) => state.mediaSortBy);
  const order = useAssetsPanelStore((state) => state.mediaSortOrder);
  const highlightId = useAssetsPanelStore((state) => state.highlightMediaId);
  const clearHighlight = useAssetsPanelStore((state) => state.clearHighlight);

  const [filter, setFilter] = useState<MediaFilter>('all');
  const sections = useMemo(() => groupByType(sortAssets(listed, { key, order })), [listed, key, order]);
  const isShown = ({ type }: MediaSection) => filter === 'all' || filter === type;
  const hidden = sections.filter((section) => !isShown(section));
  // The last asset of the chosen type is gone, or another one is to be shown.
  const isMisleading =
    hidden.length === sections.length ||
    hidden.some(({ assets }) => assets.some(({ id }) => id === highlightId));
  if (isMisleading && filter !== 'all') setFilter('all');

  const shown = sections.filter(isShown);
  const assets = shown.flatMap((section) => section.assets);

  // A pending highlight is the first thing that Escape ends.
  useEffect(
    () => (highlightId ? registerCanceller({ fn: clearHighlight }) : undefined),
    [highlightId, clearHighlight],
  );

  return (
    <SelectableSurface
      ariaLabel="자산"
      className="flex grow flex-col gap-3"
      orderedIds={assets.map(({ id }) => id)}
      revealId={highlightId}
      onRevealComplete={clearHighlight}
    >
      <SelectionKeys />
      {sections.length > 1 && <MediaFilterBar {...{ sections, filter }} onChange={setFilter} />}
      {shown.map((section) => (
        <MediaSectionView
          key={section.type}
          section={section}
          assets={assets}
          hasHeading={shown.length > 1}
        />
      ))}
    </SelectableSurface>
  );
}

interface MediaSectionViewProps {
  section: MediaSection;
  /** Of all sections. */
  assets: MediaSection['assets'];
  hasHeading: boolean;
}

function MediaSectionView({ section, assets, hasHeading }: MediaSectionViewProps) {
  const viewMode = useAssetsPanelStore((state) => state.mediaViewMode);
  return (
    <div className="flex flex-col gap-1.5">
      {hasHeading && (
        <h3 className="text-muted-foreground text-xs">
          {MEDIA_TYPE_LABELS[section.type]} · {section.assets.length}
        </h3>
      )}
      <div
        className={
          viewMode === 'grid'
            ? 'grid grid-cols-[repeat(auto-fill,minmax(7rem,1fr))] gap-1.5'
            : 'flex flex-col gap-0.5'
        }
      >
        {section.assets.map((asset) => (
          <MediaItem key={asset.id} {...{ asset, assets, viewMode }} />
        ))}
      </div>
    </div>
  );
}

/** Lets the list take part in the page's selection, and Escape take the selected assets out of the project. */
function SelectionKeys() {
  useSelectionScope();
  const { selectedIds } = useSelection();
  const { remove } = useMediaActions();
  const hasSelection = selectedIds.length > 0;
  const removeSelected = useCommittedRef(() => {
    remove(selectedIds);
    toast.info(`자산 ${selectedIds.length}개를 뺐어요 — 되돌리려면 Ctrl+Z`);
  });
  useEffect(() => {
    if (hasSelection) return registerCanceller({ fn: () => removeSelected.current(), isFallback: true });
  }, [hasSelection, removeSelected]);
  return null;
}
