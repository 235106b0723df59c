import { useEffect, useState } from 'react';
import { useLocation, useSearch } from 'wouter';
import { useKeybindingsStore } from '../../actions/keybindings-store.ts';
import type { EditorCore } from '../../editor/core.ts';
import { ProjectNotFoundError } from '../../editor/managers/project-manager.ts';
import { useEditor } from '../../editor/use-editor.ts';
import { useCommittedRef } from '../../lib/use-committed-ref.ts';
import { gpuRenderer } from '../../render/gpu-renderer.ts';

/** One that can't be found again must not be replaced by a further one, and so on without end. */
const createdIds = new Set<string>();

const describe = (error: unknown, otherwise: string) =>
  error instanceof Error && error.message ? error.message : otherwise;

async function open(editor: EditorCore, id: string): Promise<void> {
  await gpuRenderer.initializeGpuRenderer();
  editor.renderer.setDegraded(!gpuRenderer.isGpuAvailable());
  await editor.project.loadProject({ id });
}

/** Opens the project of the address. An id that names none gets a new project and its address. */
export function useOpenProject(id: string): { isLoading: boolean; error: string | null } {
  const editor = useEditor();
  const [, navigate] = useLocation();
  const search = useCommittedRef(useSearch());
  const [opening, setOpening] = useState<{ isLoading: boolean; error: string | null }>({
    isLoading: true,
    error: null,
  });

  useEffect(() => {
    let isCurrent = true;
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
    open(editor, id).then(
      () => {
        createdIds.delete(id);
        end(null);
      },
      (error: unknown) => {
        if (!isCurrent) return;
        if (error instanceof ProjectNotFoundError && !createdIds.has(id)) void create();
        else end(describe(error, 'Failed to load project'));
      },
    );
    return () => {
      isCurrent = false;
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
