import { Settings2 } from 'lucide-react';
import { useEditor } from '../../editor/use-editor.ts';
import type { TrackElement } from '../../model/elements/types.ts';
import { Rail, RailTab } from '../../ui/rail.tsx';
import { ScrollArea } from '../../ui/scroll-area.tsx';
import { Separator } from '../../ui/separator.tsx';
import { getPropertiesConfig } from './properties-config.tsx';
import { usePropertiesStore } from './properties-store.ts';

/** The values of the one selected clip. */
export function PropertiesPanel() {
  const [count, trackId, element] = useEditor(({ selection, timeline }) => {
    const selected = selection.getSelectedElements();
    const [ref] = selected;
    return [selected.length, ref?.trackId ?? '', ref ? timeline.getElementByRef(ref) : null] as const;
  });
  if (count === 1 && !element) return null;
  return (
    <section aria-label="속성" className="flex size-full overflow-hidden rounded-lg border bg-panel">
      {count === 0 && <EmptyView />}
      {count > 1 && (
        <p className="m-auto p-6 text-center text-muted-foreground text-sm">
          {count}개를 골랐어요 — 하나만 고르면 속성을 고칠 수 있어요
        </p>
      )}
      {count === 1 && element && <ElementProperties key={element.id} {...{ element, trackId }} />}
    </section>
  );
}

const EmptyView = () => (
  <div className="m-auto flex flex-col items-center gap-2 p-6 text-center">
    <Settings2 className="size-8 text-muted-foreground" strokeWidth={1.5} />
    <p className="font-medium text-sm">여기는 비어 있어요</p>
    <p className="text-muted-foreground text-xs">타임라인에서 요소를 클릭하면 속성을 고칠 수 있어요</p>
  </div>
);

/** Tabs get the committed clip: an edit that began from its own preview would build on each of its steps. */
function ElementProperties({ element, trackId }: { element: TrackElement; trackId: string }) {
  const mediaAssets = useEditor(({ media }) => media.getAssets());
  const remembered = usePropertiesStore(({ activeTabPerType }) => activeTabPerType[element.type]);
  const setActiveTab = usePropertiesStore((state) => state.setActiveTab);

  const { tabs, defaultTab } = getPropertiesConfig({ element, mediaAssets });
  const current = tabs.find(({ id }) => id === remembered) ?? tabs.find(({ id }) => id === defaultTab);

  return (
    <>
      <Rail label="속성 종류">
        {tabs.map(({ id, label, icon }) => (
          <RailTab
            key={id}
            {...{ label, icon }}
            isActive={id === current?.id}
            onSelect={() => setActiveTab({ elementType: element.type, tabId: id })}
          />
        ))}
      </Rail>
      <Separator orientation="vertical" />
      <ScrollArea className="min-w-0 flex-1 overflow-x-hidden [scrollbar-gutter:stable]">
        {current && <current.Content {...{ element, trackId }} />}
      </ScrollArea>
    </>
  );
}
