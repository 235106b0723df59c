import { useEffect, useMemo, useRef, useState } from 'react';
import { readRunMirror } from '../../../../lib/runs/mirrors.ts';
import { ErrorLine } from '../../../../lib/ui/error-line.tsx';
import { Spinner } from '../../../../lib/ui/spinner.tsx';
import { GEN_TABS } from '../../rules/tabs.ts';
import { LIBRARY_FILTERS, libraryTiles } from '../../rules/tiles.ts';
import { loadLists, loadMore, openLibrary, setFilter, showView, useLibrary } from '../../state/library.ts';
import { FolderColumn, WorkflowBar } from './folders.tsx';
import { ShareDialog } from './share-dialog.tsx';
import { Tile } from './tile.tsx';
import { TileMenu } from './tile-menu.tsx';

function SearchField() {
  const [text, setText] = useState('');
  useEffect(() => {
    const timer = setTimeout(() => showView({ query: text.trim() }), 300);
    return () => clearTimeout(timer);
  }, [text]);
  return (
    <input
      className="field w-56 rounded-full px-4 py-1.5"
      type="search"
      placeholder="프롬프트 검색"
      aria-label="프롬프트 검색"
      value={text}
      onChange={({ target }) => setText(target.value)}
    />
  );
}

function Head() {
  const filter = useLibrary((state) => state.filter);
  const error = useLibrary((state) => state.error);
  return (
    <header className="flex flex-col gap-3 px-5 pt-5 pb-3">
      <div className="flex flex-wrap items-center justify-between gap-3">
        <h1 className="text-2xl font-bold tracking-tight">{GEN_TABS.library.headline}</h1>
        <SearchField />
      </div>
      <div className="flex flex-wrap gap-1.5">
        {LIBRARY_FILTERS.map(({ id, label }) => (
          <button
            key={id}
            className="chip"
            type="button"
            aria-pressed={id === filter}
            onClick={() => setFilter(id)}
          >
            {label}
          </button>
        ))}
      </div>
      <WorkflowBar />
      <ErrorLine text={error} onReload={loadLists} />
    </header>
  );
}

function More() {
  const block = useRef<HTMLDivElement>(null);
  const items = useLibrary((state) => state.items);
  const loading = useLibrary((state) => state.loadingMore);
  // A page may add no row at all, when its items join tiles that are there: so look again after each.
  useEffect(() => {
    if (!items || !block.current) return;
    const observer = new IntersectionObserver((seen) => seen.at(-1)?.isIntersecting && loadMore(), {
      root: block.current.parentElement,
      rootMargin: '300px',
    });
    observer.observe(block.current);
    return () => observer.disconnect();
  }, [items]);
  return (
    <div ref={block} className="pt-5 text-center">
      <button className="btn-line" type="button" disabled={loading} onClick={() => void loadMore()}>
        {loading ? '불러오는 중…' : '더 보기'}
      </button>
    </div>
  );
}

function EmptyText() {
  const text = useLibrary(({ query, folder }) => {
    if (query) return '검색 결과가 없습니다.';
    return folder
      ? '이 폴더는 비어 있어요. 타일을 드래그해서 옮겨보세요.'
      : '아직 생성물이 없습니다. Chat 탭에서 만들어 보세요.';
  });
  return <p className="pt-32 text-center text-soft">{text}</p>;
}

function Grid() {
  const items = useLibrary((state) => state.items);
  const folder = useLibrary((state) => state.folder);
  const hasMore = useLibrary((state) => state.hasMore);
  const failed = useLibrary((state) => state.error !== '');
  const tiles = useMemo(
    () => items && libraryTiles(items, folder, (id) => readRunMirror(id)?.wf),
    [items, folder],
  );
  if (!tiles) return <Spinner />;
  return (
    <div className="min-h-0 flex-1 overflow-y-auto px-5 pt-1 pb-5 [scrollbar-gutter:stable]">
      {tiles.length === 0 && !failed && <EmptyText />}
      <div className="grid grid-cols-[repeat(auto-fill,minmax(10.5rem,1fr))] gap-x-4 gap-y-3">
        {tiles.map((tile) => (
          <Tile key={tile.key} tile={tile} />
        ))}
      </div>
      {hasMore && <More />}
    </div>
  );
}

/** Everything that the user has made, to search, sort into folders and hand on. */
export function LibraryPanel() {
  useEffect(openLibrary, []);
  return (
    <div className="flex min-h-0 flex-1">
      <FolderColumn />
      <div className="flex min-w-0 flex-1 flex-col">
        <Head />
        <Grid />
      </div>
      <TileMenu />
      <ShareDialog />
    </div>
  );
}
