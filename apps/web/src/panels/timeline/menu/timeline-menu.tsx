import type { MouseEvent, ReactNode } from 'react';
import type { ElementRef } from '../../../model/elements/types.ts';
import { ContextMenu, ContextMenuContent, ContextMenuTrigger } from '../../../ui/context-menu.tsx';
import type { ClipSide } from '../clip-side.tsx';
import type { Mark } from '../edit-points/marks.ts';
import { ClipMenuItems } from './clip-menu.tsx';
import { MarkMenuItems } from './mark-menu.tsx';
import { TrackMenuItems } from './track-menu.tsx';

/** What was clicked: a clip, a marker or badge, or the empty part of a row. */
export type MenuTarget =
  | (ClipSide & { readonly kind: 'clip'; readonly clip: ElementRef })
  | Mark
  | { readonly kind: 'track'; readonly trackId: string };

interface TimelineMenuProps {
  target: MenuTarget | null;
  findTarget: (event: MouseEvent) => MenuTarget | null;
  onTargetChange: (target: MenuTarget) => void;
  onOpenChange: (isOpen: boolean) => void;
  /** What the menu belongs to. */
  children: ReactNode;
}

function MenuItems({ target }: { target: MenuTarget }) {
  if (target.kind === 'clip') return <ClipMenuItems clip={target.clip} side={target.side} />;
  return target.kind === 'track' ? (
    <TrackMenuItems trackId={target.trackId} />
  ) : (
    <MarkMenuItems {...target} />
  );
}

/** One menu for all clips, marks and rows. */
export const TimelineMenu = ({
  target,
  findTarget,
  onTargetChange,
  onOpenChange,
  children,
}: TimelineMenuProps) => (
  <ContextMenu onOpenChange={onOpenChange}>
    <ContextMenuTrigger
      asChild
      onContextMenu={(event) => {
        const found = findTarget(event);
        if (found) onTargetChange(found);
        else event.preventDefault(); // neither this menu nor the browser's
      }}
    >
      {children}
    </ContextMenuTrigger>
    <ContextMenuContent className={target?.kind === 'clip' ? 'min-w-56' : undefined}>
      {target && <MenuItems target={target} />}
    </ContextMenuContent>
  </ContextMenu>
);
