import { useEffect, useState } from 'react';
import { useLocation, useRouter } from 'wouter';
import { useKeybindingsStore } from '../../actions/keybindings-store.ts';
import { ProjectNotFoundError } from '../../editor/managers/project-manager.ts';
import { useEditor } from '../../editor/use-editor.ts';
import { messageOf } from '../../lib/message-of.ts';
import { useCommittedRef } from '../../lib/use-committed-ref.ts';
import { loadFontAtlas } from '../../model/text/fonts.ts';
import { gpuRenderer } from '../../render/gpu-renderer.ts';
import { claimProject, hearWishes } from '../../storage/project-claim.ts';

/** A window that is just being left or loaded anew needs a moment to let go. */
const CLAIM_PATIENCE_MS = 1000;

/** One that can't be found again must not be replaced by a further one, and so on without end. */
const createdIds = new Set<string>();

interface Opening {
  readonly isLoading: boolean;
  readonly error: string | null;
  /** Another window has the project; this one opens it as soon as it is closed there. */
  readonly isElsewhere?: boolean;
}

/** Opens the project of the address. An id that names none gets a new project and its address. */
export function useOpenProject(id: string): Opening {
  const editor = useEditor();
  const [, navigate] = useLocation();
  const router = useRouter();
  // Not `useSearch`: it decodes the query, and parsing that again would turn an escaped "+" into a space.
  const search = useCommittedRef(router.searchHook(router));
  const [opening, setOpening] = useState<Opening>({ isLoading: true, error: null });

  useEffect(() => {
    let isCurrent = true;
    const claim = claimProject(id);
    const isOpen = () => editor.project.getActiveOrNull()?.metadata.id === id;
    const patience = setTimeout(
      () => setOpening({ isLoading: true, error: null, isElsewhere: true }),
      CLAIM_PATIENCE_MS,
    );
    const openOnceFree = async () => {
      await claim.granted;
      clearTimeout(patience);
      setOpening({ isLoading: true, error: null });
      await gpuRenderer.initializeGpuRenderer();
      editor.renderer.setDegraded(!gpuRenderer.isGpuAvailable());
      if (isCurrent) await editor.project.loadProject({ id });
    };
    const end = (error: string | null) => {
      if (isCurrent) setOpening({ isLoading: false, error });
    };
    const create = async () => {
      try {
        const newId = await editor.project.createNewProject({ name: 'Untitled Project' });
        createdIds.add(newId);
        // The rest of the address, such as a medium to import, is meant for the new project.
        const query = new URLSearchParams(search.current);
        query.set('p', newId);
        if (isCurrent) navigate(`/editor?${query}`, { replace: true });
      } catch {
        end('Failed to create project'); // the project manager has told the reason
      }
    };
    setOpening({ isLoading: true, error: null });
    openOnceFree().then(
      () => {
        createdIds.delete(id);
        end(null);
        void loadFontAtlas();
      },
      (error: unknown) => {
        claim.release();
        if (!isCurrent) return;
        if (error instanceof ProjectNotFoundError && !createdIds.has(id)) void create();
        else end(messageOf(error, 'Failed to load project'));
      },
    );
    return () => {
      isCurrent = false;
      clearTimeout(patience);
      if (!isOpen()) return claim.release();
      // It is stored before it closes. Storage that refused may have room again by the time another window asks.
      const ignoreWishes = hearWishes(id, () => editor.save.retry());
      const stop = editor.project.subscribe(() => {
        if (isOpen()) return;
        stop();
        ignoreWishes();
        claim.release();
      });
    };
  }, [editor, id, navigate, search]);

  const { isLoading } = opening;
  useEffect(() => {
    const { setLoadingProject } = useKeybindingsStore.getState();
    setLoadingProject(isLoading);
    return () => setLoadingProject(false);
  }, [isLoading]);

  return opening;
}
