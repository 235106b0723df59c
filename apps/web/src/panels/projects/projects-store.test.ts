/*
 * Tests the projects store through simulated reloads. A map stands in for localStorage, and
 * openPage imports the store anew, so a second call within one test reads what the first store
 * wrote. The map is replaced before each test, so nothing stored passes from one to the next.
 */
import { beforeEach, expect, test, vi } from 'vitest';

const STORED = 'projects-view-mode';
let storage: Map<string, string>;

async function openPage(stored?: object) {
  // Without the reset the import would return the cached module with its state still in memory,
  // and the reload would prove nothing.
  vi.resetModules();
  if (stored) storage.set(STORED, JSON.stringify({ state: stored, version: 0 }));
  const { useProjectsStore } = await import('./projects-store.ts');
  return useProjectsStore;
}

beforeEach(() => {
  storage = new Map();
  vi.stubGlobal('localStorage', {
    getItem: (name: string) => storage.get(name) ?? null,
    setItem: (name: string, value: string) => storage.set(name, value),
  });
  return () => vi.unstubAllGlobals();
});

test('the order and the view survive a reload; search and selection do not', async () => {
  const first = (await openPage()).getState();
  first.setViewMode({ viewMode: 'list' });
  first.setSortKey({ sortKey: 'name' });
  first.toggleSortOrder();
  first.setSearchQuery({ query: '여행' });
  first.setProjectSelected({ projectId: 'a', isSelected: true });
  expect((await openPage()).getState()).toMatchObject({
    viewMode: 'list',
    sortKey: 'name',
    sortOrder: 'asc',
    searchQuery: '',
    selectedProjectIds: [],
    isHydrated: true,
  });
});

test('stored preferences that make no sense are passed over', async () => {
  const store = await openPage({ viewMode: 'tiles', sortKey: 'toString', sortOrder: 'asc' });
  expect(store.getState()).toMatchObject({ viewMode: 'grid', sortKey: 'updatedAt', sortOrder: 'asc' });
});

test('a range runs from the last ticked project, in either direction, and adds to the selection', async () => {
  const store = await openPage();
  const { selectProjectRange, setProjectSelected } = store.getState();
  const selected = () => store.getState().selectedProjectIds;
  const allProjectIds = ['a', 'b', 'c', 'd', 'e'];

  selectProjectRange({ projectId: 'd', allProjectIds });
  expect(selected()).toEqual(['d']);
  // 'd' is at 3 and 'b' at 1, so the range is b, c, d; 'd' keeps its earlier place in the result.
  selectProjectRange({ projectId: 'b', allProjectIds });
  expect(selected()).toEqual(['d', 'b', 'c']);
  setProjectSelected({ projectId: 'd', isSelected: false });
  // Unticking 'd' left it as the start of ranges, so this one brings it back.
  selectProjectRange({ projectId: 'e', allProjectIds });
  expect(selected()).toEqual(['b', 'c', 'd', 'e']);
  // 'd' is not in this list, so there is no range and the selection is replaced.
  selectProjectRange({ projectId: 'a', allProjectIds: ['a', 'b'] });
  expect(selected()).toEqual(['a']);
});
