/*
 * Puts the projects page together: it loads the projects, lists them by query and order, and
 * routes commands to the manager or to a dialog. The manager owns the projects, the store holds
 * query, order, view and selection, and local state holds only the pending question. Items and
 * toolbar report upwards, and the changed state flows back down to them.
 */
import { useCallback, useEffect, useLayoutEffect, useMemo, useState } from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import { useCommittedRef } from '../../lib/use-committed-ref.ts';
import type { ProjectMetadata } from '../../model/project/types.ts';
import { DeleteProjectDialog } from './dialogs/delete-project-dialog.tsx';
import { MigrationDialog } from './dialogs/migration-dialog.tsx';
import { ProjectInfoDialog } from './dialogs/project-info-dialog.tsx';
import { RenameProjectDialog } from './dialogs/rename-project-dialog.tsx';
import { StoragePersistenceDialog } from './dialogs/storage-persistence-dialog.tsx';
import { NoProjects, NothingFound } from './empty-state.tsx';
import { ProjectsHeader } from './header.tsx';
import { ProjectCard, ProjectRow } from './project-item.tsx';
import type { ProjectCommand } from './project-menu.tsx';
import { useProjectsStore } from './projects-store.ts';
import { type BulkCommand, ProjectsToolbar } from './toolbar.tsx';

const GRID = 'grid grid-cols-1 gap-5 sm:grid-cols-2 lg:grid-cols-3 xl:grid-cols-4';

const Placeholders = () => (
  <div className={GRID} aria-hidden="true">
    {Array.from({ length: 24 }, (_, index) => index).map((index) => (
      <div key={index} className="flex animate-pulse flex-col gap-3">
        <div className="aspect-video rounded-xl bg-muted" />
        <div className="h-4 w-2/3 rounded-sm bg-muted" />
        <div className="h-3 w-1/3 rounded-sm bg-muted" />
      </div>
    ))}
  </div>
);

/** The dialog that asks about projects; it keeps them while it fades out. */
interface Question {
  /**
   * Null means that no dialog is open, even if `projects` is still filled.
   */
  readonly kind: 'rename' | 'info' | 'delete' | null;
  readonly projects: readonly ProjectMetadata[];
}

export function ProjectsPage() {
  const { project: manager } = useEditor();
  // Placeholders show until this is true, so an unfinished load isn't taken for an empty
  // collection.
  const isReady = useEditor((editor) => editor.project.getIsInitialized() && !editor.project.getIsLoading());
  const saved = useEditor((editor) => editor.project.getSavedProjects());
  const { searchQuery, sortKey, sortOrder, viewMode, selectedProjectIds } = useProjectsStore();
  const [question, setQuestion] = useState<Question>({ kind: null, projects: [] });

  useEffect(() => {
    // The manager outlives the page, so a return visit finds it initialized and doesn't load
    // again.
    if (!manager.getIsInitialized()) void manager.loadAllProjects();
  }, [manager]);

  // Every visit begins with all projects and none selected.
  useEffect(() => {
    // The setters are read without subscribing, and the effect has no dependencies, so its cleanup
    // runs when the page goes away and not at each change of the store.
    const { setSearchQuery, clearSelectedProjects } = useProjectsStore.getState();
    return () => {
      setSearchQuery({ query: '' });
      clearSelectedProjects();
    };
  }, []);

  // A project that was deleted, here or elsewhere, is not selected any more.
  useLayoutEffect(() => {
    const ids = new Set(saved.map(({ id }) => id));
    const { selectedProjectIds: selected, setSelectedProjects } = useProjectsStore.getState();
    const left = selected.filter((id) => ids.has(id));
    // While loading, the saved list may be incomplete and would wrongly empty the selection. The
    // length test avoids needless store updates: selected a and b with saved b and c leaves b, and
    // a second pass changes nothing.
    if (isReady && left.length < selected.length) setSelectedProjects({ projectIds: left });
  }, [saved, isReady]);

  // The manager filters its own list, so `saved` is a dependency mainly to recompute when that
  // list changes. A key of 'name' and an order of 'asc' become the option 'name-asc'.
  const listed = useMemo(() => {
    const sortOption = `${sortKey}-${sortOrder}` as const;
    return saved.length ? manager.getFilteredAndSortedProjects({ searchQuery, sortOption }) : [];
  }, [manager, saved, searchQuery, sortKey, sortOrder]);

  // Lets `select` read the current order without depending on `listed`; otherwise each new search
  // result would change the callback and rerender the memoized items.
  const latestListed = useCommittedRef(listed);
  const select = useCallback(
    (projectId: string, withShift: boolean) => {
      const store = useProjectsStore.getState();
      // The click toggles. Shift matters only when the project is about to be selected, and the
      // range follows the listed order; on a selected project it just deselects that one.
      const isSelected = !store.selectedProjectIds.includes(projectId);
      const allProjectIds = latestListed.current.map(({ id }) => id);
      if (isSelected && withShift) store.selectProjectRange({ projectId, allProjectIds });
      else store.setProjectSelected({ projectId, isSelected });
    },
    [latestListed],
  );

  // Duplicating starts at once, while the other commands open a dialog about this one project,
  // whatever else is selected.
  const act = useCallback(
    (command: ProjectCommand, project: ProjectMetadata) => {
      // The manager tells the user about failures.
      if (command === 'duplicate') manager.duplicateProjects({ ids: [project.id] }).catch(() => {});
      else setQuestion({ kind: command, projects: [project] });
    },
    [manager],
  );

  const actOnSelected = (command: BulkCommand) => {
    const { clearSelectedProjects } = useProjectsStore.getState();
    if (command === 'duplicate') {
      // The selection is cleared only after success, so a failed attempt can be repeated with the
      // same projects.
      manager.duplicateProjects({ ids: selectedProjectIds }).then(clearSelectedProjects, () => {});
    } else {
      // Searches `saved` and not `listed`, so selected projects hidden by the search are included.
      // With none left, no dialog opens.
      const projects = saved.filter(({ id }) => selectedProjectIds.includes(id));
      if (projects.length) setQuestion({ kind: 'delete', projects });
    }
  };

  // Drops the kind but keeps the projects, so the closing dialog still has its names. Rename and
  // delete call it after the manager's promise resolves; a rejected one leaves the dialog open.
  const close = () => setQuestion((last) => ({ ...last, kind: null }));
  // Undefined until the first question, so the rename and info dialogs are not mounted before
  // that. Afterwards they stay mounted and open by kind.
  const [asked] = question.projects;

  // Its size also governs the menu buttons: with none or one selected every item has one, from two
  // on they disappear.
  const selected = new Set(selectedProjectIds);
  const Item = viewMode === 'grid' ? ProjectCard : ProjectRow;
  return (
    <div className="min-h-dvh">
      <MigrationDialog />
      <StoragePersistenceDialog />
      <div className="sticky top-0 z-10 border-b bg-background/90 backdrop-blur-md">
        <ProjectsHeader />
        <ProjectsToolbar listed={listed} onCommand={actOnSelected} />
      </div>
      <main className="px-4 py-6 sm:px-6" aria-busy={!isReady}>
        {!isReady && <Placeholders />}
        {isReady && listed.length === 0 && (saved.length ? <NothingFound /> : <NoProjects />)}
        {isReady && listed.length > 0 && (
          <div className={viewMode === 'grid' ? GRID : 'overflow-hidden rounded-xl border bg-panel'}>
            {listed.map((project) => (
              <Item
                key={project.id}
                project={project}
                isSelected={selected.has(project.id)}
                hasMenu={selected.size <= 1}
                onSelect={select}
                onCommand={act}
              />
            ))}
          </div>
        )}
      </main>

      <DeleteProjectDialog
        isOpen={question.kind === 'delete'}
        onOpenChange={close}
        projectNames={question.projects.map(({ name }) => name)}
        onConfirm={() => manager.deleteProjects({ ids: question.projects.map(({ id }) => id) }).then(close)}
      />
      {asked && (
        <>
          <RenameProjectDialog
            isOpen={question.kind === 'rename'}
            onOpenChange={close}
            projectName={asked.name}
            onConfirm={(name) => manager.renameProject({ id: asked.id, name }).then(close)}
          />
          <ProjectInfoDialog isOpen={question.kind === 'info'} onOpenChange={close} project={asked} />
        </>
      )}
    </div>
  );
}
