import { useEditor } from '../../../editor/use-editor.ts';
import { buildTextElement } from '../../../model/elements/builders.ts';
import { DEFAULTS } from '../../../model/elements/defaults.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import type { TimelineDragData } from '../../../model/timeline/drag-source.ts';
import { DraggableItem } from '../draggable-item.tsx';
import { PanelView } from '../panel-view.tsx';
import { TextTemplateGrid } from './template-grid.tsx';

const { element } = DEFAULTS.text;
const { content } = element.params;

const DRAG_DATA: TimelineDragData = { id: 'temp-text-id', type: 'text', name: element.name, content };

export function TextView() {
  const { scenes, timeline } = useEditor();
  const add = ({ currentTime: startTime }: { currentTime: MediaTime }) => {
    if (!scenes.getActiveSceneOrNull()) return;
    timeline.insertElement({
      element: buildTextElement({ raw: element, startTime }),
      placement: { mode: 'auto' },
    });
  };
  return (
    <PanelView title="텍스트" contentClassName="grid grid-cols-3 gap-2">
      <DraggableItem
        name={content}
        preview={
          <span className="flex size-full items-center justify-center break-keep p-1 text-center text-xs">
            {content}
          </span>
        }
        dragData={DRAG_DATA}
        aspectRatio={1}
        shouldShowLabel={false}
        onAddToTimeline={add}
      />
      <TextTemplateGrid />
    </PanelView>
  );
}
