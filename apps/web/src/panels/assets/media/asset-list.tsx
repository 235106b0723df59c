/*
 * Turns the listed assets into sorted sections and lets them be selected, added to the timeline
 * and removed. AssetList derives everything in one chain, from sorting and grouping through the
 * filter to a flat list of ids, and hands that order to the selection surface, so a range
 * selection follows what is on screen. MediaSections draws the items inside that surface and
 * connects the selection with the add and remove actions. Sort, view mode and highlight come from
 * the panel's store, while the filter lives here.
 */
import { useCallback, useEffect, useMemo, useState } from 'react';
import { toast } from 'sonner';
import { registerCanceller } from '../../../lib/cancel-registry.ts';
import { useCommittedRef } from '../../../lib/use-committed-ref.ts';
import type { MediaAsset } from '../../../model/project/types.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import { SelectableSurface } from '../../../ui/selectable/selectable-surface.tsx';
import { useSelection } from '../../../ui/selectable/selection-context.ts';
import { useSelectionScope } from '../../../ui/selectable/use-selection-scope.ts';
import { useAssetsPanelStore } from '../assets-panel-store.ts';
import { MediaFilterBar } from './media-filter-bar.tsx';
import { MediaItem } from './media-item.tsx';
import {
  groupByType,
  idsToAdd,
  MEDIA_TYPE_LABELS,
  type MediaFilter,
  type MediaSection,
  sortAssets,
} from './media-list.ts';
import { MediaMenu } from './media-menu.tsx';
import { useMediaActions } from './use-media-actions.ts';

/** The assets, sorted, filtered and selected like files. */
export function AssetList({ listed }: { listed: readonly MediaAsset[] }) {
  const key = useAssetsPanelStore((state) => state.mediaSortBy);
  const order = useAssetsPanelStore((state) => state.mediaSortOrder);
  const highlightId = useAssetsPanelStore((state) => state.highlightMediaId);
  const clearHighlight = useAssetsPanelStore((state) => state.clearHighlight);

  const [filter, setFilter] = useState<MediaFilter>('all');
  // Grouping comes after sorting, so the chosen order holds within each section, while the
  // sections keep their own fixed order.
  const all = useMemo(() => groupByType(sortAssets(listed, { key, order })), [listed, key, order]);
  const sections = useMemo(
    () => (filter === 'all' ? all : all.filter(({ type }) => type === filter)),
    [all, filter],
  );
  // Flattened from the filtered sections, so a type that is filtered out can be neither selected
  // nor reached by the menu's actions.
  const assets = useMemo(() => sections.flatMap((section) => section.assets), [sections]);
  const orderedIds = useMemo(() => assets.map(({ id }) => id), [assets]);

  // The last asset of the chosen type is gone, or one of another type is to be shown.
  const isHighlightHidden =
    listed.some(({ id }) => id === highlightId) && !assets.some(({ id }) => id === highlightId);
  // Set while rendering, so React renders again with the new filter before anything is shown. The
  // test for 'all' ends this after one round, even for an empty list. A highlight whose id is not
  // listed at all leaves the filter alone.
  if (filter !== 'all' && (assets.length === 0 || isHighlightHidden)) setFilter('all');

  // A pending highlight is the first thing that Escape ends.
  useEffect(
    () => (highlightId ? registerCanceller({ fn: clearHighlight }) : undefined),
    [highlightId, clearHighlight],
  );

  return (
    <SelectableSurface
      ariaLabel="자산"
      className="flex grow flex-col gap-3"
      orderedIds={orderedIds}
      revealId={highlightId}
      onRevealComplete={clearHighlight}
    >
      {all.length > 1 && <MediaFilterBar sections={all} filter={filter} onChange={setFilter} />}
      <MediaMenu assets={assets}>
        <MediaSections {...{ sections, assets }} />
      </MediaMenu>
    </SelectableSurface>
  );
}

interface MediaSectionsProps {
  sections: readonly MediaSection[];
  /** Of all sections. */
  assets: readonly MediaAsset[];
}

/**
 * A component of its own, because it uses the selection of the surface that AssetList renders
 * around it.
 */
function MediaSections({ sections, assets }: MediaSectionsProps) {
  const viewMode = useAssetsPanelStore((state) => state.mediaViewMode);
  const { selectedIds } = useSelection();
  const { add, remove } = useMediaActions(assets);
  useSelectionScope();
  useRemovalByEscape(selectedIds, remove);

  // Holds the current action and selection, so onAdd need not change with them. With a steady
  // onAdd the memoized items are not drawn again whenever the selection changes.
  const latest = useCommittedRef({ add, selectedIds });
  const onAdd = useCallback(
    ({ clickedId, startTime }: { clickedId: string; startTime: MediaTime }) => {
      // Read at the time of the call; values caught when the callback was made could be out of
      // date.
      const { add, selectedIds } = latest.current;
      add({ ids: idsToAdd({ clickedId, selectedIds }), startTime });
    },
    [latest],
  );

  // Here assets means those of one section; the outer list of the same name, across all sections,
  // went to the actions above. With a single section the heading is left out.
  return sections.map(({ type, assets }) => (
    <div key={type} className="flex flex-col gap-1.5">
      {sections.length > 1 && (
        <h3 className="text-muted-foreground text-xs">
          {MEDIA_TYPE_LABELS[type]} · {assets.length}
        </h3>
      )}
      <div
        className={
          viewMode === 'grid'
            ? 'grid grid-cols-[repeat(auto-fill,minmax(clamp(4.5rem,45%,7rem),1fr))] gap-1.5'
            : 'flex flex-col gap-0.5'
        }
      >
        {assets.map((asset) => (
          <MediaItem key={asset.id} {...{ asset, viewMode, onAdd }} />
        ))}
      </div>
    </div>
  ));
}

/** Where no gesture runs, Escape takes the selected assets out of the project. */
function useRemovalByEscape(selectedIds: readonly string[], remove: (ids: readonly string[]) => void): void {
  // The effect depends on this boolean and not on the ids: going from two selected assets to three
  // keeps the registration, and only an empty selection ends it.
  const hasSelection = selectedIds.length > 0;
  // Since the registration outlives changes of the selection, the ids and the count in the message
  // must come from the latest render.
  const removeSelected = useCommittedRef(() => {
    remove(selectedIds);
    toast.info(`자산 ${selectedIds.length}개를 뺐어요 — 되돌리려면 Ctrl+Z`);
  });
  useEffect(() => {
    if (hasSelection) return registerCanceller({ fn: () => removeSelected.current(), isFallback: true });
  }, [hasSelection, removeSelected]);
}
