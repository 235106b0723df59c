import { useEffect } from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import { activateScope } from '../../lib/selection-scope.ts';

/** Selecting in the timeline or the preview takes the page's selection from the lists of the assets panel. */
export function useEditorSelectionScope(): void {
  const { selection } = useEditor();
  const hasSelection = useEditor((editor) => editor.selection.getActiveSelectionKind() !== null);
  useEffect(() => {
    if (!hasSelection) return;
    return activateScope({
      entry: {
        hasSelection: () => selection.getActiveSelectionKind() !== null,
        clear: () => selection.clearSelection(),
        clearActive: () => selection.clearMostSpecificSelection(),
      },
    });
  }, [selection, hasSelection]);
}
