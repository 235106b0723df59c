import { type ReactNode, useState } from 'react';
import { Group, Panel, Separator } from 'react-resizable-panels';
import { cn } from '../../lib/cn.ts';
import { useImportFromUrl, useTavoCommands } from '../../media/use-host.ts';
import { AssetsPanel } from '../../panels/assets/assets-panel.tsx';
import { PropertiesPanel } from '../../panels/properties/properties-panel.tsx';
import { Timeline } from '../../panels/timeline/timeline-panel.tsx';
import { type PanelSizes, usePanelStore } from './panel-store.ts';
import { Preview } from './preview.tsx';
import { usePasteMedia } from './use-paste-media.ts';

type PanelName = keyof PanelSizes;

const percent = (size: number) => `${size}%`;

interface PlaceProps {
  name: PanelName;
  /** Percent of the group. */
  min: number;
  max?: number;
  children: ReactNode;
}

const Place = ({ name, min, max = 100, children }: PlaceProps) => (
  <Panel id={name} minSize={percent(min)} maxSize={percent(max)}>
    {children}
  </Panel>
);

const Handle = ({ isVertical = false, label }: { isVertical?: boolean; label: string }) => (
  <Separator
    aria-label={label}
    className={cn('group flex items-center justify-center outline-none', isVertical ? 'h-2' : 'w-2')}
  >
    <span
      className={cn(
        'rounded-full bg-border transition-colors group-hover:bg-primary/60 group-focus-visible:bg-primary group-data-[separator=active]:bg-primary',
        isVertical ? 'h-1 w-10' : 'h-10 w-1',
      )}
    />
  </Separator>
);

/** The panels, each as large as the user left it. */
export function EditorLayout() {
  usePasteMedia();
  useImportFromUrl();
  useTavoCommands();
  const { setPanels } = usePanelStore.getState();
  const [sizes] = useState(() => usePanelStore.getState().panels);
  const { tools, preview, properties, mainContent, timeline } = sizes;
  return (
    <Group
      orientation="vertical"
      defaultLayout={{ mainContent, timeline }}
      onLayoutChanged={setPanels}
      className="min-h-0 grow px-2 pb-2"
    >
      <Place name="mainContent" min={30} max={85}>
        <Group defaultLayout={{ tools, preview, properties }} onLayoutChanged={setPanels}>
          <Place name="tools" min={15} max={40}>
            <AssetsPanel />
          </Place>
          <Handle label="자산 패널 너비" />
          <Place name="preview" min={30}>
            <Preview />
          </Place>
          <Handle label="속성 패널 너비" />
          <Place name="properties" min={15} max={40}>
            <PropertiesPanel />
          </Place>
        </Group>
      </Place>
      <Handle isVertical label="타임라인 높이" />
      <Place name="timeline" min={15} max={70}>
        <Timeline />
      </Place>
    </Group>
  );
}
