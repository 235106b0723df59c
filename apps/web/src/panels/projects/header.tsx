/*
 * Draws the top of the projects page: breadcrumb, view switch, search and the button for a new
 * project. The view mode and query are written to the shared projects store, from which the page
 * reads them to lay out and filter its list, so no callbacks run between header and page.
 */
import { ChevronRight, LayoutGrid, List, type LucideIcon, Plus, Search } from 'lucide-react';
import { Link } from 'wouter';
import { cn } from '../../lib/cn.ts';
import { Button } from '../../ui/button.tsx';
import { Input } from '../../ui/input.tsx';
import { useProjectsStore, type ViewMode } from './projects-store.ts';
import { useNewProject } from './use-new-project.ts';

/**
 * The order here is the order of the buttons, and `mode` is the value written to the store.
 */
const VIEW_MODES: readonly { mode: ViewMode; label: string; Icon: LucideIcon }[] = [
  { mode: 'grid', label: '바둑판 보기', Icon: LayoutGrid },
  { mode: 'list', label: '목록 보기', Icon: List },
];

/**
 * `className` lets the place of use decide on visibility; the header hides these buttons on narrow
 * screens.
 */
export function ViewModeButtons({ className }: { className?: string }) {
  const { viewMode, isHydrated, setViewMode } = useProjectsStore();
  return (
    <div className={cn('flex items-center gap-1', className)}>
      {VIEW_MODES.map(({ mode, label, Icon }) => {
        // Until the store is hydrated neither button is marked, so a default isn't shown as the
        // user's choice and then swapped.
        const isCurrent = isHydrated && viewMode === mode;
        return (
          <Button
            key={mode}
            variant={isCurrent ? 'secondary' : 'ghost'}
            size="icon"
            aria-label={label}
            aria-pressed={isCurrent}
            title={label}
            onClick={() => setViewMode({ viewMode: mode })}
          >
            <Icon className="size-4" />
          </Button>
        );
      })}
    </div>
  );
}

/**
 * The header mounts this twice, once in the top row and once below it, and the breakpoint classes
 * show one at a time. Both read and write the same query, so the text survives a resize across the
 * breakpoint.
 */
function SearchField({ className }: { className?: string }) {
  const { searchQuery, setSearchQuery } = useProjectsStore();
  return (
    <div className={cn('relative', className)}>
      <Search className="absolute top-2.5 left-3 size-4 text-muted-foreground" aria-hidden="true" />
      <Input
        type="search"
        placeholder="검색…"
        aria-label="프로젝트 검색"
        className="pl-9"
        value={searchQuery}
        onChange={(event) => setSearchQuery({ query: event.target.value })}
      />
    </div>
  );
}

const Breadcrumb = () => (
  <nav aria-label="breadcrumb" className="mr-auto min-w-0">
    <ol className="flex items-center gap-1.5 text-sm">
      <li>
        <Link
          href="/"
          className="rounded-sm text-muted-foreground outline-none transition-colors hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
        >
          홈
        </Link>
      </li>
      <li aria-hidden="true">
        <ChevronRight className="size-3.5 text-muted-foreground" />
      </li>
      <li aria-current="page" className="truncate font-medium">
        모든 프로젝트
      </li>
    </ol>
  </nav>
);

/**
 * `isCreating` blocks repeated clicks during creation. The button has two labels, of which the
 * `md` breakpoint shows the longer or the shorter.
 */
export function ProjectsHeader() {
  const { isCreating, createProject } = useNewProject();
  return (
    <header className="flex flex-col gap-3 px-4 pt-4 sm:px-6">
      <div className="flex items-center gap-3">
        <Breadcrumb />
        <ViewModeButtons className="max-md:hidden" />
        <SearchField className="w-64 max-md:hidden" />
        <Button size="lg" disabled={isCreating} onClick={createProject}>
          <Plus />
          <span className="max-md:hidden">새 프로젝트</span>
          <span className="md:hidden">새로 만들기</span>
        </Button>
      </div>
      <SearchField className="md:hidden" />
    </header>
  );
}
