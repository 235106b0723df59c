/*
 * Draws one asset as an item that can be selected, dragged to the timeline or added with its
 * button. SelectableItem carries the selection and the data-media-id by which the context menu
 * finds the asset; DraggableItem inside it carries the drag data. Adding reports the clicked id
 * and the current time, and the list decides which assets that means.
 */
import { memo } from 'react';
import { cn } from '../../../lib/cn.ts';
import type { MediaAsset } from '../../../model/project/types.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import type { TimelineDragData } from '../../../model/timeline/drag-source.ts';
import { SelectableItem } from '../../../ui/selectable/selectable-item.tsx';
import type { MediaViewMode } from '../assets-panel-store.ts';
import { DraggableItem } from '../draggable-item.tsx';
import { MediaPreview } from './media-preview.tsx';

interface MediaItemProps {
  asset: MediaAsset;
  viewMode: MediaViewMode;
  /**
   * Must keep its identity between renders, or memo draws the item again each time.
   */
  onAdd: (input: { clickedId: string; startTime: MediaTime }) => void;
}

/**
 * Audio gets no targetElementTypes at all, because spreading false adds no key.
 */
const dragDataOf = ({ id, name, type }: MediaAsset): TimelineDragData => ({
  ...{ type: 'media', id, name, mediaType: type },
  ...(type !== 'audio' && { targetElementTypes: ['video', 'image', 'graphic'] }),
});

/** Drawn once, and laid out only where it can be seen: a project can have hundreds. */
export const MediaItem = memo(({ asset, viewMode, onAdd }: MediaItemProps) => {
  // Off-screen items count as 6rem high until they have been laid out once, after which the
  // browser remembers their real size.
  const isCard = viewMode === 'grid';
  return (
    <SelectableItem
      id={asset.id}
      aria-label={asset.name}
      data-media-id={asset.id}
      className={cn('[contain-intrinsic-size:auto_6rem] [content-visibility:auto]', isCard && 'p-1')}
    >
      <DraggableItem
        name={asset.name}
        preview={<MediaPreview {...{ asset, viewMode }} />}
        dragData={dragDataOf(asset)}
        onAddToTimeline={({ currentTime }) => onAdd({ clickedId: asset.id, startTime: currentTime })}
        variant={isCard ? 'card' : 'compact'}
        isRounded={false}
        shouldShowPlusOnDrag={false}
      />
    </SelectableItem>
  );
});
