/*
 * Carries the selection of a list, and the handlers its items report to, from the surface down to
 * whatever is rendered inside it. One hook hands out the whole context and throws outside a
 * surface; the other builds on it and passes on only what a reader of the selection needs.
 */
import { createContext, type KeyboardEvent, type MouseEvent, useContext } from 'react';
import type { ListSelection } from './selection.ts';

/** Tells a press on an item from one on the empty space of its list. */
export const SELECTABLE_ITEM_ATTRIBUTE = 'data-selectable-item';

export interface SelectionContextValue extends ListSelection {
  /** The item that is being pointed out. */
  readonly highlightedId: string | null;
  readonly isBoxSelecting: boolean;
  isSelected(id: string): boolean;
  clearSelection(): void;
  handleItemClick(press: { event: MouseEvent | KeyboardEvent; id: string }): void;
  handleItemMouseDown(press: { event: MouseEvent; id: string }): void;
  /**
   * `element` may be null because React calls a ref callback with null when the element goes away.
   */
  registerItem(id: string, element: HTMLElement | null): void;
}

export const SelectionContext = createContext<SelectionContextValue | null>(null);

export function useSelectionContext(): SelectionContextValue {
  const context = useContext(SelectionContext);
  if (!context) throw new Error('useSelectionContext must be used within SelectableSurface');
  return context;
}

export function useSelection() {
  const { selectedIds, anchorId, highlightedId, isSelected, clearSelection } = useSelectionContext();
  return { selectedIds, anchorId, highlightedId, isSelected, clearSelection };
}
