import { Separator } from '../../ui/separator.tsx';
import { useAssetsPanelStore } from './assets-panel-store.ts';
import { TabBar } from './tab-bar.tsx';
import { tabs } from './tabs.tsx';

/** What can be brought onto the timeline: a bar of tabs and the chosen one's view. */
export function AssetsPanel() {
  const { View } = tabs[useAssetsPanelStore((state) => state.activeTab)];
  return (
    <section aria-label="자산" className="flex size-full overflow-hidden rounded-lg border bg-panel">
      <TabBar />
      <Separator orientation="vertical" />
      <div className="min-w-0 flex-1 overflow-hidden">
        <View />
      </div>
    </section>
  );
}
