import { FileDown, Plus, Trash2 } from 'lucide-react';
import { useEditor } from '../../../editor/use-editor.ts';
import { downloadBlob } from '../../../lib/download.ts';
import type { MediaAsset } from '../../../model/project/types.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import type { TimelineDragData } from '../../../model/timeline/drag-source.ts';
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuTrigger,
} from '../../../ui/context-menu.tsx';
import { SelectableItem } from '../../../ui/selectable/selectable-item.tsx';
import { useSelection } from '../../../ui/selectable/selection-context.ts';
import type { MediaViewMode } from '../assets-panel-store.ts';
import { DraggableItem } from '../draggable-item.tsx';
import { idsToAdd } from './media-list.ts';
import { MediaPreview } from './media-preview.tsx';
import { useMediaActions } from './use-media-actions.ts';

interface MediaItemProps {
  asset: MediaAsset;
  /** All that is listed, in its order. */
  assets: readonly MediaAsset[];
  viewMode: MediaViewMode;
}

const dragDataOf = ({ id, name, type }: MediaAsset): TimelineDragData => ({
  ...{ type: 'media', id, name, mediaType: type },
  ...(type !== 'audio' && { targetElementTypes: ['video', 'image', 'graphic'] }),
});

export function MediaItem({ asset, assets, viewMode }: MediaItemProps) {
  const { playback } = useEditor();
  const { selectedIds } = useSelection();
  const actions = useMediaActions();
  const ids = idsToAdd({ clickedId: asset.id, selectedIds });
  const add = ({ currentTime: startTime }: { currentTime: MediaTime }) =>
    actions.add({ assets, ids, startTime });
  const isCard = viewMode === 'grid';
  return (
    <ContextMenu>
      <ContextMenuTrigger className="contents">
        <SelectableItem id={asset.id} className={isCard ? 'p-1' : undefined}>
          <DraggableItem
            name={asset.name}
            preview={<MediaPreview {...{ asset, viewMode }} />}
            dragData={dragDataOf(asset)}
            onAddToTimeline={add}
            variant={isCard ? 'card' : 'compact'}
            isRounded={false}
            shouldShowPlusOnDrag={false}
          />
        </SelectableItem>
      </ContextMenuTrigger>
      <ContextMenuContent>
        <ContextMenuItem icon={<Plus />} onSelect={() => add({ currentTime: playback.getCurrentTime() })}>
          {ids.length > 1 ? `${ids.length}개 타임라인에 이어서 추가` : '타임라인에 추가'}
        </ContextMenuItem>
        <ContextMenuItem
          icon={<FileDown />}
          onSelect={() => downloadBlob({ blob: asset.file, filename: asset.name })}
        >
          클립 내보내기
        </ContextMenuItem>
        <ContextMenuItem variant="destructive" icon={<Trash2 />} onSelect={() => actions.remove(ids)}>
          {ids.length > 1 ? `${ids.length}개 삭제` : '삭제'}
        </ContextMenuItem>
      </ContextMenuContent>
    </ContextMenu>
  );
}
