/*
 * Draws a scrolling column of tabs and the tabs that go into it. The bar measures itself on scroll
 * and resize and keeps two flags, which decide whether a fade covers its top or bottom edge. Tabs
 * are controlled: the parent passes isActive and hears onSelect.
 */
import { type ComponentType, type ReactNode, useCallback, useState } from 'react';
import { cn } from '../lib/cn.ts';
import { Tooltip, TooltipContent, TooltipTrigger } from './tooltip.tsx';

/**
 * Lies over the tabs, so it must let the pointer through or the outermost tabs couldn't be
 * clicked.
 */
const FADE = 'pointer-events-none absolute inset-x-0 h-6 from-panel to-transparent';

/** A panel's vertical bar of tabs. It fades out where more of them lie beyond its edge. */
export function Rail({ label, children }: { label: string; children: ReactNode }) {
  const [hidden, setHidden] = useState({ above: false, below: false });

  // A ref callback whose returned cleanup React runs when the bar goes away. The empty dependency
  // list keeps it the same function, or every render would detach and attach the listeners again.
  const watch = useCallback((bar: HTMLElement | null) => {
    if (!bar) return;
    const measure = () => {
      const above = bar.scrollTop > 0;
      // The pixel of tolerance absorbs fractional scroll positions. With 600 px of content in a
      // 400 px bar, the lower fade goes at 199, not 200.
      const below = bar.scrollTop < bar.scrollHeight - bar.clientHeight - 1;
      // Returning the last object lets React skip the render, as scroll events come far more often
      // than the flags change.
      setHidden((last) => (last.above === above && last.below === below ? last : { above, below }));
    };
    const sizes = new ResizeObserver(measure);
    // Observing also reports once at the start, which gives the first measurement.
    sizes.observe(bar);
    bar.addEventListener('scroll', measure);
    return () => {
      sizes.disconnect();
      bar.removeEventListener('scroll', measure);
    };
  }, []);

  return (
    <div className="relative h-full shrink-0">
      <nav
        ref={watch}
        aria-label={label}
        className="scrollbar-hidden flex h-full flex-col overflow-y-auto p-1"
      >
        {children}
      </nav>
      {hidden.above && <div className={cn(FADE, 'top-0 bg-linear-to-b')} />}
      {hidden.below && <div className={cn(FADE, 'bottom-0 bg-linear-to-t')} />}
    </div>
  );
}

interface RailTabProps {
  label: string;
  icon: ComponentType<{ className?: string }>;
  isActive: boolean;
  tooltipDelay?: number;
  onSelect: () => void;
}

/** The icon over its label. In a low panel the tabs move closer together before they scroll. */
export function RailTab({ label, icon: Icon, isActive, tooltipDelay = 0, onSelect }: RailTabProps) {
  return (
    <Tooltip delayDuration={tooltipDelay}>
      <TooltipTrigger
        aria-label={label}
        aria-pressed={isActive}
        className={cn(
          'flex h-13 min-h-10 w-12 cursor-pointer flex-col items-center justify-center gap-0.75 rounded-md outline-none transition-colors',
          'text-muted-foreground hover:bg-accent hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring',
          isActive &&
            'bg-secondary text-secondary-foreground hover:bg-secondary hover:text-secondary-foreground',
        )}
        onClick={onSelect}
      >
        <Icon className="size-5 shrink-0" />
        <span data-tavo-tab-label className="max-w-full truncate text-[11px] leading-none">
          {label}
        </span>
      </TooltipTrigger>
      <TooltipContent variant="sidebar" side="right" sideOffset={8}>
        {label}
      </TooltipContent>
    </Tooltip>
  );
}
