import { useEditor } from '../../../editor/use-editor.ts';
import { usePropertiesStore } from '../../properties/properties-store.ts';

/** While the one selected clip shows its masks tab, the pointer on the preview belongs to its mask. */
export function useMaskMode(): boolean {
  const type = useEditor(({ selection, timeline }) => {
    const [selected, ...others] = selection.getSelectedElements();
    return selected && others.length === 0 ? timeline.getElementByRef(selected)?.type : undefined;
  });
  return usePropertiesStore(
    ({ activeTabPerType }) => type !== undefined && activeTabPerType[type] === 'masks',
  );
}
