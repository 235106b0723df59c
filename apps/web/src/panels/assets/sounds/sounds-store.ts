import { create } from 'zustand';
import { fetchSounds, type SoundEffect, type SoundPage } from './sound-library.ts';

type ListName = 'topSoundEffects' | 'searchResults';

/** The last page of a list that has come, and whether there are more. */
interface Paging {
  readonly currentPage: number;
  readonly hasNextPage: boolean;
}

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

  readonly paging: Readonly<Record<ListName, Paging>>;
  readonly isLoadingMore: boolean;

  readonly showCommercialOnly: boolean;
  readonly scrollPosition: number;
}

const NO_PAGES: Paging = { currentPage: 1, hasNextPage: false };

/** The lists of the sounds tab, which stay as they are while another tab is shown. */
export const useSoundsStore = create<SoundsState>(() => ({
  topSoundEffects: [],
  isLoading: false,
  hasLoaded: false,
  searchQuery: '',
  searchResults: [],
  isSearching: false,
  lastSearchQuery: '',
  paging: { topSoundEffects: NO_PAGES, searchResults: NO_PAGES },
  isLoadingMore: false,
  showCommercialOnly: true,
  scrollPosition: 0,
}));

const { getState: get, setState: set } = useSoundsStore;

const TOP_LIST_DELAY_MS = 100;
const TYPING_PAUSE_MS = 300;

const request = (query: Readonly<Record<string, string>>) =>
  fetchSounds({ ...query, commercial_only: String(get().showCommercialOnly) });

const keep = (list: ListName, currentPage: number, { results, hasNextPage }: SoundPage) =>
  set({ [list]: results, paging: { ...get().paging, [list]: { currentPage, hasNextPage } } });

/** Asks for a first page after a while, unless the returned function is called before; it also drops the answer. */
function loadFirstPage(input: {
  delay: number;
  flag: 'isLoading' | 'isSearching';
  ask: () => Promise<SoundPage | null>;
  list: ListName;
  /** What is true once it has come. */
  loaded: Partial<SoundsState>;
}): () => void {
  const { delay, flag, ask, list, loaded } = input;
  let isDropped = false;
  const timer = setTimeout(async () => {
    set({ [flag]: true });
    const page = await ask();
    if (isDropped) return;
    if (page) keep(list, 1, page);
    set({ [flag]: false, ...(page && loaded) });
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
    list: 'topSoundEffects',
    loaded: { hasLoaded: true },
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
    list: 'searchResults',
    loaded: { lastSearchQuery: query },
  });
}

/** The next page of the list that is shown. */
export async function loadMoreSounds(): Promise<void> {
  const { searchQuery: q, lastSearchQuery, paging, isLoadingMore, isSearching } = get();
  const list = q.trim() ? 'searchResults' : 'topSoundEffects';
  const isOfFormerSearch = list === 'searchResults' && q !== lastSearchQuery;
  if (!paging[list].hasNextPage || isLoadingMore || isSearching || isOfFormerSearch) return;
  const before = get()[list];
  const currentPage = paging[list].currentPage + 1;
  set({ isLoadingMore: true });
  const page = await request({ page: String(currentPage), type: 'effects', ...(q.trim() && { q }) });
  set({ isLoadingMore: false });
  // Another search has begun or ended meanwhile: the page is not that one's.
  if (!page || get().searchQuery !== q || get()[list] !== before) return;
  const fresh = page.results.filter(({ id }) => !before.some((one) => one.id === id));
  keep(list, currentPage, { ...page, results: [...before, ...fresh] });
}
