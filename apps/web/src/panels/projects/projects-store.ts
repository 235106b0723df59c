/*
 * Holds the search, order, view and selection of the projects page. The three preferences are
 * written to storage under one name and read back when the store is created; search and selection
 * live in memory only. On reading, merge lays the checked preferences over the initial state, and
 * isHydrated is set after that. Ranges start from lastSelectedProjectId, which ticking a project
 * sets and a completed range leaves alone.
 */
import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { preferencesStorage } from '../../lib/preferences-storage.ts';

/** In the order of the menu. */
export const SORT_LABELS = {
  createdAt: '만든 날',
  updatedAt: '수정한 날',
  name: '이름',
  duration: '길이',
};
/**
 * Taken from the labels, so a new label is at once a valid key, an entry in the menu and a value
 * accepted from storage.
 */
export type SortKey = keyof typeof SORT_LABELS;
export type SortOrder = 'asc' | 'desc';
export type ViewMode = 'grid' | 'list';

interface Preferences {
  readonly viewMode: ViewMode;
  readonly sortKey: SortKey;
  readonly sortOrder: SortOrder;
}

interface ProjectsState extends Preferences {
  readonly searchQuery: string;
  readonly selectedProjectIds: readonly string[];
  /** Where a range of projects begins. */
  readonly lastSelectedProjectId: string | null;
  /** The stored preferences have been read. */
  readonly isHydrated: boolean;

  setSearchQuery(input: { query: string }): void;
  setSortKey(input: { sortKey: SortKey }): void;
  setSortOrder(input: { sortOrder: SortOrder }): void;
  toggleSortOrder(): void;
  setViewMode(input: { viewMode: ViewMode }): void;
  setSelectedProjects(input: { projectIds: readonly string[] }): void;
  clearSelectedProjects(): void;
  setProjectSelected(input: { projectId: string; isSelected: boolean }): void;
  /** Adds all between the last selected project and this one. */
  selectProjectRange(input: { projectId: string; allProjectIds: readonly string[] }): void;
  setIsHydrated(input: { isHydrated: boolean }): void;
}

/**
 * A set keeps the first place of an id: d, b, c, d becomes d, b, c.
 */
const distinct = (ids: readonly string[]) => [...new Set(ids)];

export const useProjectsStore = create<ProjectsState>()(
  persist(
    (set, get) => ({
      searchQuery: '',
      sortKey: 'updatedAt',
      sortOrder: 'desc',
      viewMode: 'grid',
      selectedProjectIds: [],
      lastSelectedProjectId: null,
      isHydrated: false,

      setSearchQuery: ({ query }) => set({ searchQuery: query }),
      setSortKey: ({ sortKey }) => set({ sortKey }),
      setSortOrder: ({ sortOrder }) => set({ sortOrder }),
      toggleSortOrder: () => set({ sortOrder: get().sortOrder === 'asc' ? 'desc' : 'asc' }),
      setViewMode: ({ viewMode }) => set({ viewMode }),
      setIsHydrated: ({ isHydrated }) => set({ isHydrated }),

      // lastSelectedProjectId stays as it was, so a later range still starts from the project
      // ticked before.
      setSelectedProjects: ({ projectIds }) => set({ selectedProjectIds: distinct(projectIds) }),
      clearSelectedProjects: () => set({ selectedProjectIds: [], lastSelectedProjectId: null }),
      setProjectSelected: ({ projectId, isSelected }) => {
        const { selectedProjectIds } = get();
        if (isSelected) {
          set({
            selectedProjectIds: distinct([...selectedProjectIds, projectId]),
            lastSelectedProjectId: projectId,
          });
        } else set({ selectedProjectIds: selectedProjectIds.filter((id) => id !== projectId) });
      },
      selectProjectRange: ({ projectId, allProjectIds }) => {
        const { selectedProjectIds, lastSelectedProjectId } = get();
        // An id that is not in the list gives -1, so the smaller index is negative if either end
        // is missing.
        const ends = [allProjectIds.indexOf(lastSelectedProjectId ?? ''), allProjectIds.indexOf(projectId)];
        const first = Math.min(...ends);
        if (first < 0) {
          // With no range to add, the given project replaces the whole selection and becomes the
          // start of the next range.
          set({ selectedProjectIds: [projectId], lastSelectedProjectId: projectId });
          return;
        }
        // The end of a slice is exclusive, hence the 1: ends 3 and 1 give slice(1, 4), three
        // projects.
        const range = allProjectIds.slice(first, Math.max(...ends) + 1);
        set({ selectedProjectIds: distinct([...selectedProjectIds, ...range]) });
      },
    }),
    {
      name: 'projects-view-mode',
      storage: createJSONStorage(() => preferencesStorage),
      partialize: ({ viewMode, sortKey, sortOrder }): Preferences => ({ viewMode, sortKey, sortOrder }),
      // Fields that fail the check are absent from the result rather than undefined, so they can't
      // overwrite an initial value.
      merge: (stored, initial) => ({ ...initial, ...readPreferences(stored as Partial<Preferences> | null) }),
      // The inner function uses the state handed over at the start and ignores its own arguments,
      // so the flag is set even when reading fails.
      onRehydrateStorage: (state) => () => state.setIsHydrated({ isHydrated: true }),
    },
  ),
);

function readPreferences(stored: Partial<Preferences> | null | undefined): Partial<Preferences> {
  const { viewMode, sortKey, sortOrder } = stored ?? {};
  // Spreading false adds nothing, which is how a bad field drops out. The labels are asked for
  // their own keys, since `in` would also accept inherited names such as toString.
  return {
    ...((viewMode === 'grid' || viewMode === 'list') && { viewMode }),
    ...(sortKey && Object.hasOwn(SORT_LABELS, sortKey) && { sortKey }),
    ...((sortOrder === 'asc' || sortOrder === 'desc') && { sortOrder }),
  };
}
