/*
 * Draws a toolbar for projects: select all, sorting, view mode and, once something is selected,
 * the bulk actions. Selection and order are read from and written to the projects store directly,
 * while a bulk action only hands its command to the caller, without any ids. Nothing here sorts or
 * filters; the listed projects come from the caller and serve just the select-all box.
 */
import { ArrowDown, ChevronDown, Copy, type LucideIcon, MoreHorizontal, Trash2 } from 'lucide-react';
import { useId } from 'react';
import { cn } from '../../lib/cn.ts';
import type { ProjectMetadata } from '../../model/project/types.ts';
import { Button, type ButtonProps } from '../../ui/button.tsx';
import { Checkbox } from '../../ui/checkbox.tsx';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../ui/dropdown-menu.tsx';
import { Label } from '../../ui/label.tsx';
import { ViewModeButtons } from './header.tsx';
import { SORT_LABELS, type SortKey, useProjectsStore } from './projects-store.ts';

export type BulkCommand = 'duplicate' | 'delete';

/**
 * One table feeds both the buttons and the narrow-screen menu. `look` applies to the buttons
 * alone; the menu picks its variant by comparing the command with 'delete', so another destructive
 * action needs a change there too.
 */
const BULK_ACTIONS: readonly {
  command: BulkCommand;
  label: string;
  Icon: LucideIcon;
  look: ButtonProps['variant'];
}[] = [
  { command: 'duplicate', label: '복제', Icon: Copy, look: 'outline' },
  { command: 'delete', label: '삭제', Icon: Trash2, look: 'destructive-foreground' },
];

function SelectAll({ listed }: { listed: readonly ProjectMetadata[] }) {
  const { selectedProjectIds, setSelectedProjects, clearSelectedProjects } = useProjectsStore();
  const id = useId();
  const selected = new Set(selectedProjectIds);
  // Counted over the listed projects, because the selection can hold ids that are not listed. Of
  // five listed, none selected gives false, two give 'indeterminate' and five give true. The check
  // for more than zero keeps an empty list from showing as fully selected.
  const count = listed.filter((project) => selected.has(project.id)).length;
  return (
    <div className="flex items-center gap-2">
      <Checkbox
        id={id}
        disabled={listed.length === 0}
        checked={count > 0 && (count === listed.length || 'indeterminate')}
        onCheckedChange={(isTicked) => {
          // Ticking replaces the selection, so ids outside the list are dropped; unticking clears
          // those too, along with the start of ranges.
          if (isTicked) setSelectedProjects({ projectIds: listed.map((project) => project.id) });
          else clearSelectedProjects();
        }}
      />
      <Label htmlFor={id} className="cursor-pointer text-sm max-sm:sr-only">
        전체 선택
      </Label>
    </div>
  );
}

/**
 * The menu items look like checkboxes but act as one choice: the state they report is ignored, so
 * picking the current key again leaves it set. The arrow points down for 'desc' and is turned over
 * for 'asc', and its spoken label names the present order, not what a press will do.
 */
function Sorting() {
  const { sortKey, sortOrder, setSortKey, toggleSortOrder } = useProjectsStore();
  return (
    <div className="flex items-center">
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button variant="ghost" size="sm">
            {SORT_LABELS[sortKey]}
            <ChevronDown className="size-3.5 text-muted-foreground" />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start">
          {Object.entries(SORT_LABELS).map(([key, label]) => (
            <DropdownMenuCheckboxItem
              key={key}
              checked={key === sortKey}
              onCheckedChange={() => setSortKey({ sortKey: key as SortKey })}
            >
              {label}
            </DropdownMenuCheckboxItem>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
      <Button
        variant="ghost"
        size="icon"
        className="size-7"
        aria-label={`Sort ${sortOrder === 'asc' ? 'ascending' : 'descending'}`}
        onClick={toggleSortOrder}
      >
        <ArrowDown className={cn('size-4 transition-transform', sortOrder === 'asc' && 'rotate-180')} />
      </Button>
    </div>
  );
}

/**
 * Both forms are mounted and CSS shows one of them by screen width, so they have to offer the same
 * commands.
 */
const BulkActions = ({ onCommand }: { onCommand: (command: BulkCommand) => void }) => (
  <>
    <div className="flex items-center gap-2 max-sm:hidden">
      {BULK_ACTIONS.map(({ command, label, Icon, look }) => (
        <Button
          key={command}
          variant={look}
          size="icon"
          aria-label={label}
          title={label}
          onClick={() => onCommand(command)}
        >
          <Icon className="size-4" />
        </Button>
      ))}
    </div>
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="icon" className="sm:hidden" aria-label="고른 프로젝트로 할 일">
          <MoreHorizontal />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        {BULK_ACTIONS.map(({ command, label, Icon }) => (
          <DropdownMenuItem
            key={command}
            icon={<Icon />}
            variant={command === 'delete' ? 'destructive' : 'default'}
            onSelect={() => onCommand(command)}
          >
            {label}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  </>
);

interface ProjectsToolbarProps {
  listed: readonly ProjectMetadata[];
  onCommand: (command: BulkCommand) => void;
}

export function ProjectsToolbar({ listed, onCommand }: ProjectsToolbarProps) {
  // The selector yields a boolean, so the store re-renders the toolbar itself only when the
  // selection becomes empty or stops being so. Unlisted ids count too, so the actions can show
  // while select all is unticked.
  const hasSelection = useProjectsStore((state) => state.selectedProjectIds.length > 0);
  return (
    <div className="flex h-12 items-center gap-3 px-4 sm:px-6">
      <SelectAll listed={listed} />
      <Sorting />
      <ViewModeButtons className="md:hidden" />
      <div className="ml-auto flex items-center">{hasSelection && <BulkActions onCommand={onCommand} />}</div>
    </div>
  );
}
