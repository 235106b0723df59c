/*
 * Draws one project of the list, as a card in the grid or as a row. Both link to the editor and
 * pass selection and menu commands up to the page, which owns the selection and the dialogs.
 * Checkbox and menu button lie beside the link rather than inside it, so using them does not open
 * the project.
 */
import { Calendar } from 'lucide-react';
import { memo, useState } from 'react';
import { Link } from 'wouter';
import { cn } from '../../lib/cn.ts';
import type { ProjectMetadata } from '../../model/project/types.ts';
import { Checkbox } from '../../ui/checkbox.tsx';
import { FmVideoIcon } from '../../ui/icons.tsx';
import { formatDate, formatDuration } from './format.ts';
import { type ProjectCommand, ProjectContextMenu, ProjectMenu } from './project-menu.tsx';

export interface ProjectItemProps {
  project: ProjectMetadata;
  /**
   * Comes from the page and is not kept here; a click on the checkbox shows only after the page
   * passes a new value.
   */
  isSelected: boolean;
  /** The menu button acts on one project, so it is hidden while several are selected. */
  hasMenu: boolean;
  /**
   * `withShift` asks for a range; which projects lie in it is up to the page, as an item doesn't
   * know its neighbours.
   */
  onSelect: (projectId: string, withShift: boolean) => void;
  onCommand: (command: ProjectCommand, project: ProjectMetadata) => void;
}

/**
 * Encoding keeps an id with characters such as & or # within the one `p` parameter.
 */
const projectAddress = ({ id }: ProjectMetadata) => `/editor?p=${encodeURIComponent(id)}`;

/**
 * Listens to the click instead of a change of the checked value, because the mouse event carries
 * the Shift key.
 */
const SelectBox = ({
  project,
  isSelected,
  onSelect,
  className,
}: ProjectItemProps & { className?: string }) => (
  <Checkbox
    checked={isSelected}
    aria-label={`${project.name} 선택`}
    className={className}
    onClick={(event) => onSelect(project.id, event.shiftKey)}
  />
);

/**
 * Without a thumbnail an icon takes the same area, so the layout stays equal. Dragging the image
 * is turned off.
 */
const Thumbnail = ({ project, iconSize }: { project: ProjectMetadata; iconSize: number }) =>
  project.thumbnail ? (
    <img
      src={project.thumbnail}
      alt="Project thumbnail"
      loading="lazy"
      draggable={false}
      className="size-full object-cover"
    />
  ) : (
    <span className="flex size-full items-center justify-center text-muted-foreground/60">
      <FmVideoIcon size={iconSize} />
    </span>
  );

/**
 * `memo` skips a rerender only while all props keep their identity, so `onSelect` and `onCommand`
 * must be stable; the page builds them with `useCallback`.
 */
export const ProjectCard = memo(function ProjectCard(props: ProjectItemProps) {
  const { project, isSelected, hasMenu, onCommand } = props;
  // Keeps checkbox and menu button visible while the menu is open, since the pointer then leaves
  // the card and the hover style ends.
  const [isMenuOpen, setIsMenuOpen] = useState(false);
  // Null for a project without length, in which case the badge on the thumbnail is left out.
  const duration = formatDuration(project.duration);
  // Hides by opacity, not by removal, so the controls can still be reached with Tab and appear on
  // focus. A selected card doesn't get these classes and shows them all the time.
  const onHover = 'opacity-0 focus-visible:opacity-100 group-hover/card:opacity-100';
  return (
    <ProjectContextMenu onCommand={(command) => onCommand(command, project)}>
      <div className="group/card relative">
        <Link
          href={projectAddress(project)}
          className={cn(
            'flex h-full flex-col overflow-hidden rounded-xl border bg-panel outline-none transition-colors',
            'hover:border-foreground/25 focus-visible:ring-2 focus-visible:ring-ring',
            isSelected && 'border-primary ring-1 ring-primary hover:border-primary',
          )}
        >
          <span className="relative block aspect-video overflow-hidden bg-muted">
            <Thumbnail project={project} iconSize={32} />
            {duration && (
              <span className="absolute right-2 bottom-2 rounded-sm bg-black/70 px-1.5 py-0.5 text-white text-xs tabular-nums">
                {duration}
              </span>
            )}
          </span>
          <span className="flex flex-1 flex-col justify-between gap-2 p-3">
            <span className="line-clamp-2 font-medium text-sm">{project.name}</span>
            <span className="flex items-center gap-1.5 text-muted-foreground text-xs">
              <Calendar className="size-3.5" aria-hidden="true" />
              {formatDate(project.createdAt)} 만듦
            </span>
          </span>
        </Link>
        <SelectBox
          {...props}
          className={cn('absolute top-3 left-3 size-5', !isSelected && !isMenuOpen && onHover)}
        />
        {hasMenu && (
          <ProjectMenu
            variant="background"
            className={cn('absolute top-2 right-2 size-7', !isSelected && !isMenuOpen && onHover)}
            onOpenChange={setIsMenuOpen}
            onCommand={(command) => onCommand(command, project)}
          />
        )}
      </div>
    </ProjectContextMenu>
  );
});

/**
 * Takes the same props as the card, so the page can swap one for the other. Its controls are
 * always visible, a missing length becomes a dash, and an empty span of size 8 stands in for a
 * hidden menu button to keep the columns aligned. The right-click menu stays available even then.
 */
export const ProjectRow = memo(function ProjectRow(props: ProjectItemProps) {
  const { project, isSelected, hasMenu, onCommand } = props;
  return (
    <ProjectContextMenu onCommand={(command) => onCommand(command, project)}>
      <div
        className={cn(
          'flex items-center gap-3 border-b px-3 last:border-b-0 hover:bg-accent/60',
          isSelected && 'bg-primary/10 hover:bg-primary/15',
        )}
      >
        <SelectBox {...props} />
        <Link
          href={projectAddress(project)}
          className="flex min-w-0 flex-1 items-center gap-3 rounded-sm py-2 outline-none focus-visible:ring-2 focus-visible:ring-ring"
        >
          <span className="size-10 shrink-0 overflow-hidden rounded-md bg-muted">
            <Thumbnail project={project} iconSize={20} />
          </span>
          <span className="flex-1 truncate font-medium text-sm">{project.name}</span>
          <span className="w-20 text-right text-muted-foreground text-sm tabular-nums max-sm:hidden">
            {formatDuration(project.duration) ?? '—'}
          </span>
          <span className="w-28 text-right text-muted-foreground text-sm max-sm:hidden">
            {formatDate(project.createdAt)}
          </span>
        </Link>
        {hasMenu ? (
          <ProjectMenu variant="text" onCommand={(command) => onCommand(command, project)} />
        ) : (
          <span className="size-8" />
        )}
      </div>
    </ProjectContextMenu>
  );
});
