import { Rail, RailTab } from '../../ui/rail.tsx';
import { TAB_KEYS, useAssetsPanelStore } from './assets-panel-store.ts';
import { tabs } from './tabs.tsx';

export function TabBar() {
  const activeTab = useAssetsPanelStore((state) => state.activeTab);
  const setActiveTab = useAssetsPanelStore((state) => state.setActiveTab);
  return (
    <Rail label="자산 종류">
      {TAB_KEYS.map((key) => (
        <RailTab
          key={key}
          label={tabs[key].label}
          icon={tabs[key].icon}
          isActive={key === activeTab}
          tooltipDelay={10}
          onSelect={() => setActiveTab(key)}
        />
      ))}
    </Rail>
  );
}
