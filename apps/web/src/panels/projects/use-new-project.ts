import { useState } from 'react';
import { useLocation } from 'wouter';
import { useEditor } from '../../editor/use-editor.ts';

/** Creates a project and opens it; a failure is handed to the caller, and the page stays. */
export function useNewProject(onError: (error: unknown) => void = () => {}) {
  const editor = useEditor();
  const [, navigate] = useLocation();
  const [isCreating, setIsCreating] = useState(false);

  const createProject = async () => {
    setIsCreating(true);
    try {
      const id = await editor.project.createNewProject({ name: '새 프로젝트' });
      navigate(`/editor?p=${encodeURIComponent(id)}`);
    } catch (error) {
      setIsCreating(false);
      onError(error);
    }
  };
  return { isCreating, createProject };
}
