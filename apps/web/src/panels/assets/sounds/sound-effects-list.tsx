/*
 * Lets the user search, filter and play sounds, with the state held in the sounds store and not in
 * the component. Typing sets the query there; the query selects between top sounds and search
 * results, and an effect passes it to searchSounds. Scrolling stores the position and asks for
 * more near the end. Because query and position outlive the component, it comes back as it was
 * left.
 */
import { ListFilter } from 'lucide-react';
import { type UIEvent, useEffect, useLayoutEffect, useRef } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { Button } from '../../../ui/button.tsx';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuTrigger,
} from '../../../ui/dropdown-menu.tsx';
import { Input } from '../../../ui/input.tsx';
import { BUNDLED_SOUNDS } from './sound-library.ts';
import { ListNote, SoundRows } from './sound-row.tsx';
import { loadMoreSounds, loadTopSounds, searchSounds, useSoundsStore } from './sounds-store.ts';
import { useSoundPreview } from './use-sound-preview.ts';

/** The next page is asked for this far before the list's end. */
const LOAD_AHEAD_PX = 200;

const setQuery = (searchQuery: string) => useSoundsStore.setState({ searchQuery });

function onScroll({ currentTarget: { scrollTop, clientHeight, scrollHeight } }: UIEvent): void {
  // Kept for the next time the list is mounted.
  useSoundsStore.setState({ scrollPosition: scrollTop });
  // With 2000 px of content in a view of 500 px, this holds from a scrollTop of 1300. It holds for
  // every further scroll event down there too, so loadMoreSounds is called repeatedly.
  if (scrollTop + clientHeight >= scrollHeight - LOAD_AHEAD_PX) void loadMoreSounds();
}

const Heading = ({ children }: { children: string }) => (
  <h3 className="px-1.5 pt-3 pb-1 font-medium text-muted-foreground text-xs first:pt-0">{children}</h3>
);

function LicenceFilter() {
  // One flag drives the button's look, the tick and the text below it. Here it is just switched;
  // the lists aren't filtered in this component.
  const isOn = useSoundsStore((state) => state.showCommercialOnly);
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant={isOn ? 'secondary' : 'ghost'} size="icon" aria-label="라이선스 필터">
          <ListFilter className="size-4" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuCheckboxItem
          checked={isOn}
          onCheckedChange={() => useSoundsStore.setState({ showCommercialOnly: !isOn })}
        >
          Show only commercially licensed
        </DropdownMenuCheckboxItem>
        <p className="px-2 py-1.5 text-muted-foreground text-xs">
          {isOn ? '상업적 사용이 허용된 효과음만 표시 중' : '라이선스 무관 전체 표시 중'}
        </p>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** The sounds that come with the editor and the most wanted ones, or what a search has found. */
export function SoundEffectsList() {
  // The selector builds a new object each time, so useShallow compares its fields. Without it,
  // every change in the store would count as new, even the scroll position that onScroll writes.
  // The query decides which list and which loading flag are shown, so results and top sounds don't
  // mix.
  const { query, sounds, isLoading, isLoadingMore } = useSoundsStore(
    useShallow((state) => ({
      query: state.searchQuery,
      sounds: state.searchQuery ? state.searchResults : state.topSoundEffects,
      isLoading: state.searchQuery ? state.isSearching : state.isLoading,
      isLoadingMore: state.isLoadingMore,
    })),
  );
  // One preview serves the bundled and the library rows, so both lists work with the same player
  // state and Escape has a single stop to call.
  const preview = useSoundPreview();
  const { stop } = preview;
  const list = useRef<HTMLDivElement>(null);
  useEffect(loadTopSounds, []);
  // Runs on mount and whenever the query changes, also when it is cleared. The result is returned
  // to React, so a function coming back from searchSounds is run as clean-up before the next
  // query.
  useEffect(() => searchSounds(query), [query]);
  // A layout effect sets the position before the browser paints, so the list doesn't flash at its
  // top. It runs once, on mount; later the scroll events keep the store up to date. The browser
  // limits the position to the height of the rows present at that moment.
  useLayoutEffect(() => {
    if (list.current) list.current.scrollTop = useSoundsStore.getState().scrollPosition;
  }, []);
  // Listens on the window in the capture phase, so Escape stops the sound before a focused element
  // can handle the key or keep it from going further.
  useEffect(() => {
    const onKey = ({ key }: KeyboardEvent) => key === 'Escape' && stop();
    window.addEventListener('keydown', onKey, true);
    // The capture flag must match the one used for adding, or the listener would stay.
    return () => window.removeEventListener('keydown', onKey, true);
  }, [stop]);

  // Bundled sounds appear only without a query, so a search shows nothing but its results. The
  // empty note waits until loading is over, as an empty list before that doesn't yet mean that
  // nothing was found.
  return (
    <>
      <div className="flex items-center gap-2 p-3">
        <Input
          placeholder="효과음 검색"
          aria-label="효과음 검색"
          className="h-8"
          value={query}
          showClearIcon
          onChange={(event) => setQuery(event.target.value)}
          onClear={() => setQuery('')}
        />
        <LicenceFilter />
      </div>
      <div ref={list} className="min-h-0 grow overflow-y-auto px-1.5 pb-2" onScroll={onScroll}>
        {!query && (
          <>
            <Heading>기본 음원 · 무료(CC0)</Heading>
            <SoundRows sounds={BUNDLED_SOUNDS} preview={preview} />
            <Heading>라이브러리에서 찾기</Heading>
          </>
        )}
        {isLoading && <ListNote>{query ? '검색 중…' : '효과음 불러오는 중…'}</ListNote>}
        <SoundRows sounds={sounds} preview={preview} />
        {!isLoading && sounds.length === 0 && (
          <ListNote>{query ? '검색 결과가 없어요' : '효과음이 없어요'}</ListNote>
        )}
        {isLoadingMore && <ListNote>Loading more sounds...</ListNote>}
      </div>
    </>
  );
}
