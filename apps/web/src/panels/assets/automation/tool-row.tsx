/*
 * Draws one tool of the automation panel as a wide button with an icon, a title and a line of
 * text, and whatever the tool opens below it. It keeps no state: the caller says whether the row
 * is busy, disabled or expanded.
 */
import { ChevronDown, ChevronRight, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { cn } from '../../../lib/cn.ts';
import { Spinner } from '../../../ui/spinner.tsx';

interface ToolRowProps {
  icon: LucideIcon;
  title: string;
  description: string;
  /** Says in place of the description why the tool can't be used. */
  hint?: string;
  /**
   * Only swaps the icon for a spinner. A row that must not be pressed meanwhile needs disabled as
   * well.
   */
  busy?: boolean;
  disabled?: boolean;
  /** Only for a row that opens. */
  expanded?: boolean;
  onClick: () => void;
  children?: ReactNode;
}

export function ToolRow(props: ToolRowProps) {
  // Leaving expanded undefined differs from false: undefined marks a row that starts something at
  // once, with no chevron and no aria-expanded, while false marks one that is closed.
  const { icon: Icon, title, description, hint, busy, disabled, expanded, onClick, children } = props;
  const Chevron = expanded ? ChevronDown : ChevronRight;
  // The children stand beside the button and not inside it, since they hold controls of their own
  // and buttons can't be nested.
  return (
    <div className={cn('@container rounded-md border border-transparent', expanded && 'border-border')}>
      <button
        type="button"
        title={hint ?? description}
        aria-expanded={expanded}
        disabled={disabled}
        onClick={onClick}
        className={cn(
          'flex w-full cursor-pointer items-center gap-2.5 break-keep rounded-md p-2 text-left outline-none transition-colors',
          'focus-visible:ring-2 focus-visible:ring-ring enabled:hover:bg-accent disabled:cursor-default disabled:opacity-50',
        )}
      >
        <span className="grid @max-[12rem]:size-4 size-8 shrink-0 place-items-center rounded-sm bg-accent">
          {busy ? <Spinner /> : <Icon className="size-4" />}
        </span>
        <span className="min-w-0 flex-1">
          <span className="line-clamp-2 font-medium text-sm">{title}</span>
          <span className="line-clamp-2 text-muted-foreground text-xs">{hint ?? description}</span>
        </span>
        {expanded !== undefined && <Chevron className="size-4 shrink-0 text-muted-foreground" />}
      </button>
      {children}
    </div>
  );
}

/**
 * The kind goes first in the sentence: "영상" gives "영상 클립을 고르면 할 수 있어요".
 */
export const hintFor = (kind: string): string => `${kind} 클립을 고르면 할 수 있어요`;
