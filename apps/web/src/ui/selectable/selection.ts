/** The rules of a list whose items are selected like files: by click, range and rubber band. */

export interface ListSelection {
  /** In the order in which they were added. */
  readonly selectedIds: readonly string[];
  /** Where a range begins. */
  readonly anchorId: string | null;
}

interface ModifierKeys {
  readonly shiftKey: boolean;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
}

export const EMPTY_SELECTION: ListSelection = { selectedIds: [], anchorId: null };

/** Without an anchor, the last item is it. */
export function select(ids: readonly string[], anchorId?: string | null): ListSelection {
  const selectedIds = [...new Set(ids)];
  return { selectedIds, anchorId: anchorId ?? selectedIds.at(-1) ?? null };
}

export const isAdditive = ({ ctrlKey, metaKey }: Pick<ModifierKeys, 'ctrlKey' | 'metaKey'>) =>
  ctrlKey || metaKey;

export function selectByClick(
  { selectedIds, anchorId }: ListSelection,
  id: string,
  keys: ModifierKeys,
  orderedIds: readonly string[],
): ListSelection {
  if (keys.shiftKey) {
    const start = anchorId ?? selectedIds.at(-1) ?? id;
    const range = rangeOf(orderedIds, start, id);
    return select(isAdditive(keys) ? [...selectedIds, ...range] : range, start);
  }
  if (!isAdditive(keys)) return select([id]);
  if (!selectedIds.includes(id)) return select([...selectedIds, id], id);
  return select(
    selectedIds.filter((one) => one !== id),
    anchorId === id ? null : anchorId,
  );
}

function rangeOf(orderedIds: readonly string[], start: string, end: string): readonly string[] {
  const [from, to] = [orderedIds.indexOf(start), orderedIds.indexOf(end)];
  if (from < 0 || to < 0) return [end];
  return orderedIds.slice(Math.min(from, to), Math.max(from, to) + 1);
}

export interface BoxSelectionChange {
  /** What the band touches now. */
  readonly intersectedIds: readonly string[];
  /** The selection the band began with. */
  readonly initialSelectedIds: readonly string[];
  readonly initialAnchorId: string | null;
  readonly isAdditive: boolean;
}

export const selectByBox = (change: BoxSelectionChange): ListSelection =>
  change.isAdditive
    ? select([...change.initialSelectedIds, ...change.intersectedIds], change.initialAnchorId)
    : select(change.intersectedIds);

/** Drops what the list no longer holds; a selection that loses nothing stays the same object. */
export function keepListed(selection: ListSelection, orderedIds: readonly string[]): ListSelection {
  const listed = new Set(orderedIds);
  const left = selection.selectedIds.filter((id) => listed.has(id));
  if (left.length === selection.selectedIds.length) return selection;
  return select(left, selection.anchorId && listed.has(selection.anchorId) ? selection.anchorId : null);
}
