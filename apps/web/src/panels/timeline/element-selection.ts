import type { EditorCore } from '../../editor/core.ts';
import { isSameElement } from '../../model/elements/queries.ts';
import type { ElementRef } from '../../model/elements/types.ts';
import { expandSelectionToGroups } from '../../model/timeline/selection.ts';

export const isElementSelected = (editor: EditorCore, ref: ElementRef): boolean =>
  editor.selection.getSelectedElements().some((one) => isSameElement(one, ref));

/** A clip alone, or with the clips of its group. */
export const withGroup = (editor: EditorCore, selection: readonly ElementRef[]): readonly ElementRef[] =>
  expandSelectionToGroups({ tracks: editor.scenes.getActiveScene().tracks, selection });

interface ElementClick extends ElementRef {
  /** Ctrl, Command or Shift: adds the clip or takes it away. */
  isMultiKey: boolean;
}

export function handleElementClick(editor: EditorCore, { isMultiKey, ...ref }: ElementClick): void {
  const { selection } = editor;
  const selected = selection.getSelectedElements();
  if (!isMultiKey) selection.setSelectedElements({ elements: withGroup(editor, [ref]) });
  else if (!isElementSelected(editor, ref)) selection.setSelectedElements({ elements: [...selected, ref] });
  else selection.setSelectedElements({ elements: selected.filter((one) => !isSameElement(one, ref)) });
}
