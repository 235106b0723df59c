import { type ReactNode, useEffect, useState } from 'react';
import { Link } from 'wouter';
import { saveWhenTakenAway } from '../../editor/last-save.ts';
import { useEditor } from '../../editor/use-editor.ts';
import { isInSight } from '../../lib/dom.ts';
import { holdPage, isPageHeld } from '../../lib/hold-page.ts';
import { hearWishes } from '../../storage/project-claim.ts';
import { Button } from '../../ui/button.tsx';
import { Spinner } from '../../ui/spinner.tsx';
import { ProjectBindings } from './project-bindings.tsx';
import { useOpenProject } from './use-open-project.ts';

const Waiting = ({ children }: { children: ReactNode }) => (
  <main className="flex h-dvh flex-col items-center justify-center gap-3 text-muted-foreground text-sm">
    <Spinner className="size-6" />
    {children}
  </main>
);

const AllProjects = () => (
  <Button variant="outline" asChild>
    <Link href="/projects">모든 프로젝트</Link>
  </Button>
);

const Failure = ({ children }: { children: ReactNode }) => (
  <main
    role="alert"
    className="flex h-dvh flex-col items-center justify-center gap-4 p-6 text-center text-sm"
  >
    <p className="max-w-lg text-destructive">{children}</p>
    <AllProjects />
  </main>
);

interface ProviderProps {
  projectId: string;
  children: ReactNode;
}

/** Opens a project; its children are shown only while one is open. */
export function EditorProvider(props: ProviderProps) {
  return !useIsLeftToOthers(props.projectId) && <OpenProject key={props.projectId} {...props} />;
}

/** Behind another tool of the Studio, a project is left to the window that asks for it, until this one is seen again. */
function useIsLeftToOthers(id: string): boolean {
  const { project } = useEditor();
  const [isLeft, setIsLeft] = useState(false);
  useEffect(() => {
    const mayLeave = () => !isInSight() && !isPageHeld();
    const leave = async () => {
      // Its user may come back while it is stored.
      if (!mayLeave() || !(await project.prepareExit()) || !mayLeave()) return;
      project.closeProject();
      setIsLeft(true);
    };
    if (!isLeft) return hearWishes(id, leave);
    const eye = new IntersectionObserver(() => setIsLeft(!isInSight()));
    eye.observe(document.documentElement);
    return () => eye.disconnect();
  }, [project, id, isLeft]);
  return isLeft;
}

function OpenProject({ projectId, children }: ProviderProps) {
  const { isLoading, error, isElsewhere } = useOpenProject(projectId);
  const isOpen = useEditor(({ project }) => project.getActiveOrNull() !== null);
  useStoreOnLeaving();

  if (error !== null) return <Failure>{error}</Failure>;
  if (isElsewhere) {
    return (
      <Waiting>
        <p>다른 창에 열려 있는 프로젝트예요. 그 창에서 닫거나 다른 도구로 옮기면 여기서 열려요.</p>
        <p>내보내거나 가져오는 중이면 끝난 뒤에 열려요.</p>
        <AllProjects />
      </Waiting>
    );
  }
  if (isLoading) return <Waiting>프로젝트 여는 중…</Waiting>;
  if (!isOpen) return <Waiting>프로젝트 닫는 중…</Waiting>;
  return (
    <>
      <ProjectBindings />
      {children}
    </>
  );
}

/** The browser's back button leaves the page without asking: what is open is stored then. */
function useStoreOnLeaving(): void {
  const { project, playback, save } = useEditor();
  useEffect(() => {
    const endLastSave = saveWhenTakenAway({ project, save });
    return () => {
      playback.pause();
      const closing = project.storeAndClose(); // at once: it must not close what is opened next
      void holdPage(() => closing).then(endLastSave);
    };
  }, [project, playback, save]);
}
