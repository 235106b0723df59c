/*
 * Draws a column with an optional header of fixed height and a body that takes the remaining
 * height and scrolls. Props are split in two steps: those for the header and the scrolling body
 * are taken out, and what remains goes to the outer div.
 */
import type { ComponentProps, ReactNode, Ref, UIEventHandler } from 'react';
import { cn } from '../../lib/cn.ts';

/**
 * Both names are left out of the div's own props because they mean something else here: the title
 * may be any node, and scrolling is reported by the inner body.
 */
interface PanelViewProps extends Omit<ComponentProps<'div'>, 'title' | 'onScroll'> {
  title?: ReactNode;
  /** Controls at the header's end. */
  actions?: ReactNode;
  /**
   * Hides title and actions together, and gives the content a larger top padding in their place.
   */
  hideHeader?: boolean;
  contentClassName?: string;
  scrollClassName?: string;
  scrollRef?: Ref<HTMLDivElement>;
  onScroll?: UIEventHandler<HTMLDivElement>;
}

/** The frame of a tab's view: a header over a scrolling body. */
export function PanelView(props: PanelViewProps) {
  const { title, actions, hideHeader = false, children, className, ...rest } = props;
  // Without this split, onScroll would be spread onto the outer div, which is not the element that
  // scrolls.
  const { contentClassName, scrollClassName, scrollRef, onScroll, ...root } = rest;
  return (
    <div className={cn('flex size-full flex-col', className)} {...root}>
      {!hideHeader && (
        <header className="@container flex h-11 shrink-0 items-center justify-between gap-2 border-b px-3">
          {typeof title === 'string' ? (
            <h2 className="truncate font-medium text-muted-foreground text-sm">{title}</h2>
          ) : (
            title
          )}
          <div className="flex shrink-0 items-center gap-1">{actions}</div>
        </header>
      )}
      <div
        ref={scrollRef}
        onScroll={onScroll}
        className={cn('scrollbar-hidden min-h-0 flex-1 overflow-y-auto', scrollClassName)}
      >
        <div className={cn('w-full p-3', hideHeader && 'pt-4', contentClassName)}>{children}</div>
      </div>
    </div>
  );
}
