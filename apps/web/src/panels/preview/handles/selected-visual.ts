import type { EditorCore } from '../../../editor/core.ts';
import { isVisualElement } from '../../../model/elements/kinds.ts';
import type { VisualElement } from '../../../model/elements/types.ts';
import type { ElementWithBounds } from '../../../render/scene/element-bounds.ts';
import { listShownElements } from '../interaction/inputs.ts';

export interface SelectedVisual extends ElementWithBounds {
  readonly element: VisualElement;
}

/** The selected clip as the preview shows it now; null unless it is the only one. */
export function findSelectedVisual(editor: EditorCore): SelectedVisual | null {
  const [selected, ...others] = editor.selection.getSelectedElements();
  if (!selected || others.length) return null;
  const found = listShownElements(editor, editor.timeline.getPreviewTracks()).find(
    ({ elementId }) => elementId === selected.elementId,
  );
  return found && isVisualElement(found.element) ? { ...found, element: found.element } : null;
}
