/*
 * Puts a single context menu around the whole list instead of one around each item. A right click
 * is traced from its target up to the element with the asset's id, and that asset is remembered
 * for the menu's content. MenuItems then widens the clicked asset to the selection where it
 * belongs to it, and adds or removes those ids.
 */
import { FileDown, Plus, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { downloadBlob } from '../../../lib/download.ts';
import type { MediaAsset } from '../../../model/project/types.ts';
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuTrigger,
} from '../../../ui/context-menu.tsx';
import { useSelection } from '../../../ui/selectable/selection-context.ts';
import { idsToAdd } from './media-list.ts';
import { useMediaActions } from './use-media-actions.ts';

interface MediaMenuProps {
  /** All that is listed, in its order. */
  assets: readonly MediaAsset[];
  /** The items; each carries its asset's id. */
  children: ReactNode;
}

/** One menu for all items of the list. */
export function MediaMenu({ assets, children }: MediaMenuProps) {
  // Stays set after the menu closes, until the next right click on an item replaces it.
  const [clicked, setClicked] = useState<MediaAsset>();
  return (
    <ContextMenu>
      <ContextMenuTrigger
        className="flex flex-col gap-3"
        onContextMenu={(event) => {
          // The click may land on the picture or a label within the item, so the search goes
          // upwards from there.
          const item = (event.target as Element).closest<HTMLElement>('[data-media-id]');
          // The lookup covers the listed assets; an id that is not among them gives undefined, and
          // the menu then has no entries.
          if (item) setClicked(assets.find(({ id }) => id === item.dataset.mediaId));
          else event.preventDefault(); // the space between the items has no menu
        }}
      >
        {children}
      </ContextMenuTrigger>
      <ContextMenuContent>{clicked && <MenuItems {...{ assets, clicked }} />}</ContextMenuContent>
    </ContextMenu>
  );
}

/**
 * The playback time is read when the entry is chosen, not when the menu opens, so the clips go
 * where the playhead is by then.
 */
function MenuItems({ assets, clicked }: { assets: readonly MediaAsset[]; clicked: MediaAsset }) {
  const { playback } = useEditor();
  const { selectedIds } = useSelection();
  const { add, remove } = useMediaActions(assets);
  // Adding and removing share these ids: a click on one of three selected assets means all three,
  // a click outside the selection just that one. The export takes the clicked asset alone.
  const ids = idsToAdd({ clickedId: clicked.id, selectedIds });
  const isOne = ids.length === 1;
  return (
    <>
      <ContextMenuItem icon={<Plus />} onSelect={() => add({ ids, startTime: playback.getCurrentTime() })}>
        {isOne ? '타임라인에 추가' : `${ids.length}개 타임라인에 이어서 추가`}
      </ContextMenuItem>
      <ContextMenuItem
        icon={<FileDown />}
        onSelect={() => downloadBlob({ blob: clicked.file, filename: clicked.name })}
      >
        클립 내보내기
      </ContextMenuItem>
      <ContextMenuItem variant="destructive" icon={<Trash2 />} onSelect={() => remove(ids)}>
        {isOne ? '삭제' : `${ids.length}개 삭제`}
      </ContextMenuItem>
    </>
  );
}
