import { useMemo } from 'react';
import { useEditor } from '../../editor/use-editor.ts';

/** The selection, to look things up in. */
export function useSelectedClips(): {
  readonly elementIds: ReadonlySet<string>;
  readonly trackIds: ReadonlySet<string>;
} {
  const selected = useEditor(({ selection }) => selection.getSelectedElements());
  return useMemo(
    () => ({
      elementIds: new Set(selected.map(({ elementId }) => elementId)),
      trackIds: new Set(selected.map(({ trackId }) => trackId)),
    }),
    [selected],
  );
}
