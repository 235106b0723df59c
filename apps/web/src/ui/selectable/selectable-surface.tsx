/*
 * Owns the selection of a list and shares it with the items through context. Clicks, keys and the
 * rubber band each compute a new selection, which is trimmed to the ids in orderedIds and then
 * reported to the parent from an effect. Items register their elements in a shared map, which
 * serves both the band's hit test and the scrolling to a revealed item. Events on empty space
 * start a band or clear the selection.
 */
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { cn } from '../../lib/cn.ts';
import { useCommittedRef } from '../../lib/use-committed-ref.ts';
import type { BoxSpan } from './box-select-controller.ts';
import {
  EMPTY_SELECTION,
  keepListed,
  type ListSelection,
  select,
  selectByBox,
  selectByClick,
} from './selection.ts';
import { SelectionBox } from './selection-box.tsx';
import {
  SELECTABLE_ITEM_ATTRIBUTE,
  SelectionContext,
  type SelectionContextValue,
} from './selection-context.ts';
import { useBoxSelect } from './use-box-select.ts';

export interface SelectableSurfaceProps {
  /** The items in the order they are shown. */
  orderedIds: readonly string[];
  children?: ReactNode;
  className?: string;
  ariaLabel?: string;
  /** An item to scroll to and point out for a moment. */
  revealId?: string | null;
  onRevealComplete?: () => void;
  /**
   * Also called after the first render, with the initial selection.
   */
  onSelectionChange?: (selection: ListSelection) => void;
}

const REVEAL_MS = 1500;

/** On neither an item nor a menu that was opened from one: such a menu's events come here too. */
const isOnEmptySpace = (surface: Element | null, target: EventTarget | null) =>
  target instanceof Element &&
  Boolean(surface?.contains(target)) &&
  !target.closest(`[${SELECTABLE_ITEM_ATTRIBUTE}]`);

/** A list whose items are selected by click, keyboard and rubber band; it owns the selection. */
export function SelectableSurface({
  orderedIds,
  children,
  className,
  ariaLabel = 'Selectable items',
  revealId = null,
  onRevealComplete,
  onSelectionChange,
}: SelectableSurfaceProps) {
  const surface = useRef<HTMLDivElement>(null);
  // One map for the life of the surface. Items change it in place, as registering needs no render.
  const [items] = useState(() => new Map<string, HTMLElement>());
  const registerItem = useCallback(
    (id: string, element: HTMLElement | null) => {
      if (element) items.set(id, element);
      else items.delete(id);
    },
    [items],
  );
  const [chosen, setChosen] = useState(EMPTY_SELECTION);
  // Must give back the same object when nothing falls away: the check below sets state during
  // rendering and would otherwise repeat without end.
  const selection = useMemo(() => keepListed(chosen, orderedIds), [chosen, orderedIds]);
  // An item that leaves the list and comes back is not selected again.
  if (selection !== chosen) setChosen(selection);

  // Held in a ref so that a new callback from the parent doesn't cause another report; only a
  // changed selection does.
  const report = useCommittedRef(onSelectionChange);
  useEffect(() => report.current?.(selection), [report, selection]);

  const { selectionBox, isSelecting, handleMouseDown, shouldIgnoreClick } = useBoxSelect({
    containerRef: surface,
    selectedIds: selection.selectedIds,
    anchorId: selection.anchorId,
    // Measures the elements at every move, so the result stays right when the list scrolls during
    // the drag.
    resolveIntersections: (span) => [...items].filter(([, item]) => overlaps(item, span)).map(([id]) => id),
    onSelectionChange: (change) => setChosen(selectByBox(change)),
    shouldStartSelection: (event) => isOnEmptySpace(surface.current, event.target),
  });
  const highlightedId = useReveal(revealId, items, onRevealComplete);

  const context = useMemo<SelectionContextValue>(() => {
    // Every item asks isSelected when it renders, and a set answers without searching the list.
    const selected = new Set(selection.selectedIds);
    return {
      ...selection,
      highlightedId,
      isBoxSelecting: isSelecting,
      isSelected: (id) => selected.has(id),
      clearSelection: () => setChosen(EMPTY_SELECTION),
      handleItemClick: ({ event, id }) => setChosen(selectByClick(selection, id, event, orderedIds)),
      handleItemMouseDown: ({ event, id }) => {
        // A right press outside the selection selects just that item; inside it, the selection
        // stays, so a context menu can act on all of it.
        if (event.button === 2 && !selected.has(id)) setChosen(select([id]));
      },
      registerItem,
    };
  }, [selection, orderedIds, highlightedId, isSelecting, registerItem]);

  return (
    <SelectionContext value={context}>
      <div
        ref={surface}
        role="listbox"
        aria-multiselectable="true"
        aria-label={ariaLabel}
        tabIndex={0}
        className={cn(
          'relative outline-none focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset',
          className,
        )}
        onMouseDown={handleMouseDown}
        onClick={(event: MouseEvent) => {
          // The click that ends a band can land on empty space too, and would clear what the band
          // has just selected.
          if (isOnEmptySpace(surface.current, event.target) && !shouldIgnoreClick()) context.clearSelection();
        }}
        onKeyDown={(event: KeyboardEvent) => {
          // Acts only when the surface itself has the focus; keys from an item bubble up to here
          // as well.
          if (event.target !== event.currentTarget || !['Enter', ' ', 'Escape'].includes(event.key)) return;
          event.preventDefault();
          context.clearSelection();
        }}
      >
        {children}
        <SelectionBox bounds={selectionBox?.bounds ?? null} />
      </div>
    </SelectionContext>
  );
}

/**
 * Touching edges count: an item from 100 to 200 meets a band from 200 to 300. Both rectangles are
 * in client coordinates, and min and max make the drag's direction irrelevant.
 */
function overlaps(item: HTMLElement, { startPos, currentPos }: BoxSpan): boolean {
  const { left, right, top, bottom } = item.getBoundingClientRect();
  return (
    left <= Math.max(startPos.x, currentPos.x) &&
    right >= Math.min(startPos.x, currentPos.x) &&
    top <= Math.max(startPos.y, currentPos.y) &&
    bottom >= Math.min(startPos.y, currentPos.y)
  );
}

/**
 * Returns the id to highlight until the time is up. An id without a registered element scrolls
 * nowhere but still completes.
 */
function useReveal(
  revealId: string | null,
  items: ReadonlyMap<string, HTMLElement>,
  onComplete?: () => void,
): string | null {
  const [shownId, setShownId] = useState<string | null>(null);
  const complete = useCommittedRef(onComplete);
  useEffect(() => {
    setShownId(revealId);
    if (revealId === null) return;
    // Refs are attached before effects run, so items rendered together with the new revealId are
    // already in the map.
    items.get(revealId)?.scrollIntoView({ block: 'center' });
    const timer = setTimeout(() => {
      setShownId(null);
      complete.current?.();
    }, REVEAL_MS);
    // A new revealId or an unmount stops the timer, so onComplete isn't called for a reveal that
    // was cut short.
    return () => clearTimeout(timer);
  }, [revealId, items, complete]);
  return shownId;
}
