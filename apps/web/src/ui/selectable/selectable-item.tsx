/*
 * Renders one focusable option and passes its clicks, mouse presses and keys to the surface
 * through context. Selection and highlight are read from that context, so the item holds no state.
 * It registers its element under its id, which lets the surface measure it for the rubber band and
 * scroll to it.
 */
import { type ComponentProps, type KeyboardEvent, type MouseEvent, useCallback } from 'react';
import { cn } from '../../lib/cn.ts';
import { SELECTABLE_ITEM_ATTRIBUTE, useSelectionContext } from './selection-context.ts';

export interface SelectableItemProps extends Omit<ComponentProps<'div'>, 'ref'> {
  id: string;
}

/** One item of a `SelectableSurface`. A handler of its own runs first and can prevent the selection. */
export function SelectableItem({
  id,
  className,
  tabIndex = 0,
  onClick,
  onKeyDown,
  onMouseDown,
  ...props
}: SelectableItemProps) {
  const { isSelected, highlightedId, isBoxSelecting, registerItem, handleItemClick, handleItemMouseDown } =
    useSelectionContext();
  // Stays the same function while the id does; a new one on every render would unregister and
  // register the element each time.
  const register = useCallback(
    (element: HTMLDivElement | null) => registerItem(id, element),
    [id, registerItem],
  );
  const isChosen = isSelected(id);
  const isHighlighted = highlightedId === id;
  return (
    <div
      ref={register}
      role="option"
      aria-selected={isChosen}
      tabIndex={tabIndex}
      {...{ [SELECTABLE_ITEM_ATTRIBUTE]: 'true' }}
      className={cn(
        'rounded-md outline-none transition-shadow focus-visible:ring-2 focus-visible:ring-ring',
        isBoxSelecting && 'pointer-events-none',
        isChosen && 'bg-primary/15 ring-1 ring-primary',
        isHighlighted && 'ring-2 ring-caution',
        className,
      )}
      onClick={(event: MouseEvent<HTMLDivElement>) => {
        onClick?.(event);
        if (!event.defaultPrevented) handleItemClick({ event, id });
      }}
      onMouseDown={(event: MouseEvent<HTMLDivElement>) => {
        onMouseDown?.(event);
        if (!event.defaultPrevented) handleItemMouseDown({ event, id });
      }}
      onKeyDown={(event: KeyboardEvent<HTMLDivElement>) => {
        onKeyDown?.(event);
        // Ignores keys from controls inside the item, which need Enter and space for themselves.
        if (event.defaultPrevented || event.target !== event.currentTarget) return;
        if (event.key !== 'Enter' && event.key !== ' ') return;
        // Otherwise space would also scroll the page.
        event.preventDefault();
        // The keyboard event takes the same path as a click, modifier keys included.
        handleItemClick({ event, id });
      }}
      {...props}
    />
  );
}
