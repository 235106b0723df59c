import type { ReactNode } from 'react';
import { ContextMenuSub, ContextMenuSubContent, ContextMenuSubTrigger } from '../../../ui/context-menu.tsx';

export const Submenu = ({ icon, name, children }: { icon: ReactNode; name: string; children: ReactNode }) => (
  <ContextMenuSub>
    <ContextMenuSubTrigger icon={icon} className="gap-1.5 [&>svg:first-child]:size-3.5!">
      {name}
    </ContextMenuSubTrigger>
    <ContextMenuSubContent>{children}</ContextMenuSubContent>
  </ContextMenuSub>
);

export const MenuNote = ({ children }: { children: ReactNode }) => (
  <div className="px-3 py-1.5 text-muted-foreground text-xs">{children}</div>
);

export const ticked = (text: string, isTicked: boolean): string => (isTicked ? `${text} ✓` : text);
