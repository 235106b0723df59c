/*
 * Fills the place of the project list when there is nothing to list, with one notice for a search
 * without hits and one for a user without projects. Each offers the way out as a button, either
 * resetting the shared query or starting a new project.
 */
import { Plus, Search } from 'lucide-react';
import type { ReactNode } from 'react';
import { toast } from 'sonner';
import { messageOf } from '../../lib/message-of.ts';
import { Button } from '../../ui/button.tsx';
import { FmVideoIcon } from '../../ui/icons.tsx';
import { useProjectsStore } from './projects-store.ts';
import { useNewProject } from './use-new-project.ts';

const Notice = ({ icon, title, children }: { icon: ReactNode; title: string; children: ReactNode }) => (
  <div className="mx-auto flex max-w-md flex-col items-center gap-4 py-24 text-center">
    <span className="flex size-16 items-center justify-center rounded-full bg-muted text-muted-foreground">
      {icon}
    </span>
    <h2 className="font-semibold text-lg">{title}</h2>
    {children}
  </div>
);

/**
 * Meant for the case that projects exist but the query hides them all; emptying the query brings
 * the list back, and the page then drops this notice.
 */
export function NothingFound() {
  const { searchQuery, setSearchQuery } = useProjectsStore();
  return (
    <Notice icon={<Search className="size-7" />} title="검색 결과가 없어요">
      <p className="text-muted-foreground text-sm">
        Your search for "{searchQuery}" did not return any results.
      </p>
      <Button variant="outline" onClick={() => setSearchQuery({ query: '' })}>
        Clear search
      </Button>
    </Notice>
  );
}

/**
 * The button stays disabled while a project is being created, so a second click can't start
 * another. Failures are shown as a toast through the handler given to `useNewProject`.
 */
export function NoProjects() {
  const { isCreating, createProject } = useNewProject((error) =>
    toast.error('프로젝트를 만들지 못했어요', {
      description: messageOf(error, 'Please try again'),
    }),
  );
  return (
    <Notice icon={<FmVideoIcon size={30} />} title="아직 프로젝트가 없어요">
      <p className="text-muted-foreground text-sm leading-relaxed">
        첫 프로젝트를 만들어 보세요. 미디어를 가져와 편집하고 내보낼 수 있어요. 전부 내 PC 안에서만
        처리됩니다.
      </p>
      <Button size="lg" disabled={isCreating} onClick={createProject}>
        <Plus /> 첫 프로젝트 만들기
      </Button>
    </Notice>
  );
}
