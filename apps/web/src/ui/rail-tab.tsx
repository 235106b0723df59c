import type { ComponentType } from 'react';
import { cn } from '../lib/cn.ts';
import { Tooltip, TooltipContent, TooltipTrigger } from './tooltip.tsx';

interface RailTabProps {
  label: string;
  icon: ComponentType<{ className?: string }>;
  isActive: boolean;
  /** Its view isn't there yet: the tab says so and can't be chosen. */
  isLater?: boolean;
  tooltipDelay?: number;
  onSelect: () => void;
}

/** One tab of a panel's vertical bar: the icon over its label. */
export function RailTab({ label, icon: Icon, isActive, isLater, tooltipDelay = 0, onSelect }: RailTabProps) {
  return (
    <Tooltip delayDuration={tooltipDelay}>
      <TooltipTrigger
        aria-label={isLater ? `${label} (준비 중)` : label}
        aria-pressed={isActive}
        aria-disabled={isLater}
        className={cn(
          'flex size-14 shrink-0 cursor-pointer flex-col items-center justify-center gap-1 rounded-md outline-none transition-colors',
          'text-muted-foreground hover:bg-accent hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring/70',
          isActive &&
            'bg-secondary text-secondary-foreground hover:bg-secondary hover:text-secondary-foreground',
          isLater && 'cursor-not-allowed opacity-40 hover:bg-transparent hover:text-muted-foreground',
        )}
        onClick={isLater ? undefined : onSelect}
      >
        <Icon className="size-5 shrink-0" />
        <span data-tavo-tab-label className="max-w-full truncate text-[11px] leading-none">
          {label}
        </span>
      </TooltipTrigger>
      <TooltipContent side="right">{isLater ? `${label} — 준비 중이에요` : label}</TooltipContent>
    </Tooltip>
  );
}
