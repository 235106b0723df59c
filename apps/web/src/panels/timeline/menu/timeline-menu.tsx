import type { MouseEvent, ReactNode } from 'react';
import type { ElementRef } from '../../../model/elements/types.ts';
import { ContextMenu, ContextMenuContent, ContextMenuTrigger } from '../../../ui/context-menu.tsx';
import { ClipMenuItems } from './clip-menu.tsx';
import { TrackMenuItems } from './track-menu.tsx';

/** What was clicked: a clip, or the empty part of a row. */
export type MenuTarget =
  { readonly kind: 'clip'; readonly clip: ElementRef } | { readonly kind: 'track'; readonly trackId: string };

interface TimelineMenuProps {
  target: MenuTarget | null;
  findTarget: (event: MouseEvent) => MenuTarget | null;
  onTargetChange: (target: MenuTarget) => void;
  /** What the menu belongs to. */
  children: ReactNode;
}

/** One menu for all clips and rows. */
export const TimelineMenu = ({ target, findTarget, onTargetChange, children }: TimelineMenuProps) => (
  <ContextMenu>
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
    <ContextMenuContent className={target?.kind === 'track' ? 'w-40' : 'w-56'}>
      {target?.kind === 'clip' && <ClipMenuItems clip={target.clip} />}
      {target?.kind === 'track' && <TrackMenuItems trackId={target.trackId} />}
    </ContextMenuContent>
  </ContextMenu>
);
