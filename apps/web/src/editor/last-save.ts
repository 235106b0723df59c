import { leaveField } from '../lib/dom.ts';
import { getProjectDurationFromScenes } from '../model/project/scenes.ts';
import { storageService } from '../storage/storage-service.ts';
import type { Editor } from './editor.ts';

/**
 * Stores the open project when its page is taken away without a question, as the Studio does with the editor's frame
 * when another tool is chosen. Nothing can be waited for then.
 */
export function saveWhenTakenAway({ project, save }: Pick<Editor, 'project' | 'save'>): () => void {
  const opening = storageService.openLastSave();
  const controller = new AbortController();
  opening.then(
    (last) => {
      const store = () => {
        leaveField();
        const active = project.getActiveOrNull();
        if (!active || !save.getIsDirty()) return;
        const duration = getProjectDurationFromScenes(active);
        last.save({
          project: { ...active, metadata: { ...active.metadata, duration, updatedAt: new Date() } },
        });
      };
      // A large project takes until the user has answered the question whether to leave.
      window.addEventListener('beforeunload', store, controller);
      window.addEventListener('pagehide', store, controller);
    },
    (error) => console.error('The last edits before the page closes may be lost', error),
  );
  return () => {
    controller.abort();
    void opening.then(
      (last) => last.close(),
      () => {},
    );
  };
}
