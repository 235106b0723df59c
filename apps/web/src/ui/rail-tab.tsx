/*
 * Renders a controlled tab button with an icon, a short label and a tooltip on its right that
 * repeats the label in full where the button truncates it.
 */
import type { ComponentType } from 'react';
import { cn } from '../lib/cn.ts';
import { Tooltip, TooltipContent, TooltipTrigger } from './tooltip.tsx';

interface RailTabProps {
  label: string;
  icon: ComponentType<{ className?: string }>;
  /**
   * Drives both aria-pressed and the highlighted colours. The tab keeps no state of its own, so
   * the caller has to change this after onSelect.
   */
  isActive: boolean;
  /**
   * Milliseconds of hovering before the tooltip opens; 0 opens it at once.
   */
  tooltipDelay?: number;
  onSelect: () => void;
}

/** One tab of a panel's vertical bar: the icon over its label. */
export function RailTab({ label, icon: Icon, isActive, tooltipDelay = 0, onSelect }: RailTabProps) {
  return (
    <Tooltip delayDuration={tooltipDelay}>
      <TooltipTrigger
        aria-label={label}
        aria-pressed={isActive}
        className={cn(
          'flex size-14 shrink-0 cursor-pointer flex-col items-center justify-center gap-1 rounded-md outline-none transition-colors',
          'text-muted-foreground hover:bg-accent hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring/70',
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
      <TooltipContent side="right">{label}</TooltipContent>
    </Tooltip>
  );
}
