import { WandSparkles } from 'lucide-react';
import { useEditor } from '../../../editor/use-editor.ts';
import type { ElementRef, ElementType } from '../../../model/elements/types.ts';
import { usePropertiesStore } from '../../properties/properties-store.ts';

/** Tells that the clip has effects, and shows them in the properties panel. */
export function ClipEffectsBadge({ clip, elementType }: { clip: ElementRef; elementType: ElementType }) {
  const { selection } = useEditor();
  const setActiveTab = usePropertiesStore((state) => state.setActiveTab);
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label="효과 보기"
      className="pointer-events-auto absolute top-0.5 left-1.5 flex size-4 cursor-pointer items-center justify-center rounded-sm bg-black/40 text-white"
      onMouseDown={(event) => event.stopPropagation()}
      onClick={(event) => {
        event.stopPropagation();
        selection.setSelectedElements({ elements: [clip] });
        setActiveTab({ elementType, tabId: 'effects' });
      }}
    >
      <WandSparkles className="size-3" />
    </button>
  );
}
