import { create } from 'zustand';
import { fetchSounds, type SoundEffect, type SoundPage } from './sound-library.ts';

interface SoundsState {
  /** The most downloaded sounds; asked for until they have come once. */
  readonly topSoundEffects: readonly SoundEffect[];
  readonly isLoading: boolean;
  readonly hasLoaded: boolean;

  readonly searchQuery: string;
  readonly searchResults: readonly SoundEffect[];
  readonly isSearching: boolean;
  /** What `searchResults` were found for. */
  readonly lastSearchQuery: string;

  /** Of the list that was loaded last. */
  readonly currentPage: number;
  readonly hasNextPage: boolean;
  readonly isLoadingMore: boolean;

  readonly showCommercialOnly: boolean;
  readonly scrollPosition: number;
}

/** The lists of the sounds tab, which stay as they are while another tab is shown. */
export const useSoundsStore = create<SoundsState>(() => ({
  topSoundEffects: [],
  isLoading: false,
  hasLoaded: false,
  searchQuery: '',
  searchResults: [],
  isSearching: false,
  lastSearchQuery: '',
  currentPage: 1,
  hasNextPage: false,
  isLoadingMore: false,
  showCommercialOnly: true,
  scrollPosition: 0,
}));

const { getState: get, setState: set } = useSoundsStore;

const TOP_LIST_DELAY_MS = 100;
const TYPING_PAUSE_MS = 300;

const request = (query: Readonly<Record<string, string>>) =>
  fetchSounds({ ...query, commercial_only: String(get().showCommercialOnly) });

/** Asks for a first page after a while, unless the returned function is called before; it also drops the answer. */
function loadFirstPage(input: {
  delay: number;
  flag: 'isLoading' | 'isSearching';
  ask: () => Promise<SoundPage | null>;
  keep: (results: readonly SoundEffect[]) => Partial<SoundsState>;
}): () => void {
  const { delay, flag, ask, keep } = input;
  let isDropped = false;
  const timer = setTimeout(async () => {
    set({ [flag]: true });
    const page = await ask();
    if (isDropped) return;
    set({
      [flag]: false,
      ...(page && { ...keep(page.results), currentPage: 1, hasNextPage: page.hasNextPage }),
    });
  }, delay);
  return () => {
    isDropped = true;
    clearTimeout(timer);
    set({ [flag]: false });
  };
}

/** Gives what calls it off. */
export function loadTopSounds(): (() => void) | undefined {
  if (get().hasLoaded) return;
  return loadFirstPage({
    delay: TOP_LIST_DELAY_MS,
    flag: 'isLoading',
    ask: () => request({ page_size: '50', sort: 'downloads' }),
    keep: (topSoundEffects) => ({ topSoundEffects, hasLoaded: true }),
  });
}

/** Gives what calls it off. */
export function searchSounds(query: string): (() => void) | undefined {
  if (!query.trim()) return void set({ searchResults: [], lastSearchQuery: '' });
  if (query === get().lastSearchQuery && get().searchResults.length > 0) return;
  return loadFirstPage({
    delay: TYPING_PAUSE_MS,
    flag: 'isSearching',
    ask: () => request({ q: query, type: 'effects', page: '1' }),
    keep: (searchResults) => ({ searchResults, lastSearchQuery: query }),
  });
}

/** The next page of the list that is shown. */
export async function loadMoreSounds(): Promise<void> {
  const { searchQuery: q, lastSearchQuery, currentPage, hasNextPage, isLoadingMore, isSearching } = get();
  const isOfFormerSearch = q.trim() && q !== lastSearchQuery;
  if (!hasNextPage || isLoadingMore || isSearching || isOfFormerSearch) return;
  const list = q.trim() ? 'searchResults' : 'topSoundEffects';
  const before = get()[list];
  set({ isLoadingMore: true });
  const page = await request({ page: String(currentPage + 1), type: 'effects', ...(q.trim() && { q }) });
  set({ isLoadingMore: false });
  // Another search has begun or ended meanwhile: the page is not that one's.
  if (!page || get().searchQuery !== q || get()[list] !== before) return;
  const fresh = page.results.filter(({ id }) => !before.some((one) => one.id === id));
  set({ [list]: [...before, ...fresh], currentPage: currentPage + 1, hasNextPage: page.hasNextPage });
}
