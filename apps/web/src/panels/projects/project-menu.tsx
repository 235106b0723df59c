/*
 * Offers the commands for a single project, from a button or by right click. Both menus draw the
 * same list of entries and report just the chosen command; the caller adds the project and carries
 * it out.
 */
import { Copy, Info, type LucideIcon, MoreHorizontal, Pencil, Trash2 } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { Button } from '../../ui/button.tsx';
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
} from '../../ui/context-menu.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../ui/dropdown-menu.tsx';

/**
 * A new command needs an entry in the list below and handling in the page, which opens a dialog
 * for everything but 'duplicate'.
 */
export type ProjectCommand = 'rename' | 'duplicate' | 'info' | 'delete';
type OnCommand = (command: ProjectCommand) => void;

/**
 * Shared by both menus, in display order. Delete comes last, and the right-click menu puts a
 * separator before it.
 */
const ENTRIES: readonly { command: ProjectCommand; label: string; Icon: LucideIcon }[] = [
  { command: 'rename', label: 'Rename', Icon: Pencil },
  { command: 'duplicate', label: 'Duplicate', Icon: Copy },
  { command: 'info', label: 'Info', Icon: Info },
  { command: 'delete', label: 'Delete', Icon: Trash2 },
];

const variantOf = (command: ProjectCommand) => (command === 'delete' ? 'destructive' : 'default');

/**
 * Button props pass through, except `onClick`: the press belongs to the menu trigger, and choices
 * arrive through `onCommand`.
 */
interface ProjectMenuProps extends Omit<ComponentProps<typeof Button>, 'onClick'> {
  onCommand: OnCommand;
  onOpenChange?: (isOpen: boolean) => void;
}

/**
 * The props are spread after `size` and `aria-label`, so a caller can override those defaults.
 * `onOpenChange` lets the card know that its menu is open.
 */
export const ProjectMenu = ({ onCommand, onOpenChange, ...props }: ProjectMenuProps) => (
  <DropdownMenu onOpenChange={onOpenChange}>
    <DropdownMenuTrigger asChild>
      <Button size="icon" aria-label="Project menu" {...props}>
        <MoreHorizontal className="size-4" />
      </Button>
    </DropdownMenuTrigger>
    <DropdownMenuContent align="end">
      {ENTRIES.map(({ command, label, Icon }) => (
        <DropdownMenuItem
          key={command}
          icon={<Icon />}
          variant={variantOf(command)}
          onSelect={() => onCommand(command)}
        >
          {label}
        </DropdownMenuItem>
      ))}
    </DropdownMenuContent>
  </DropdownMenu>
);

/** The same entries at a right click on `children`. */
export const ProjectContextMenu = ({
  onCommand,
  children,
}: {
  onCommand: OnCommand;
  /**
   * `asChild` joins the trigger to this content instead of wrapping it, so pass one element, as
   * card and row do with their outer `div`.
   */
  children: ReactNode;
}) => (
  <ContextMenu>
    <ContextMenuTrigger asChild>{children}</ContextMenuTrigger>
    <ContextMenuContent>
      {ENTRIES.map(({ command, label, Icon }) => [
        command === 'delete' && <ContextMenuSeparator key="separator" />,
        <ContextMenuItem
          key={command}
          icon={<Icon />}
          variant={variantOf(command)}
          onSelect={() => onCommand(command)}
        >
          {label}
        </ContextMenuItem>,
      ])}
    </ContextMenuContent>
  </ContextMenu>
);
