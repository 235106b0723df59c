import { useCallback, useState } from 'react';
import { cn } from '../../lib/cn.ts';
import { RailTab } from '../../ui/rail-tab.tsx';
import { TAB_KEYS, useAssetsPanelStore } from './assets-panel-store.ts';
import { tabs } from './tabs.tsx';

const FADE = 'pointer-events-none absolute inset-x-0 h-6 from-panel to-transparent';

export function TabBar() {
  const activeTab = useAssetsPanelStore((state) => state.activeTab);
  const setActiveTab = useAssetsPanelStore((state) => state.setActiveTab);
  const [hidden, setHidden] = useState({ above: false, below: false });

  const watch = useCallback((bar: HTMLElement | null) => {
    if (!bar) return;
    const measure = () => {
      const above = bar.scrollTop > 0;
      const below = bar.scrollTop < bar.scrollHeight - bar.clientHeight - 1;
      setHidden((last) => (last.above === above && last.below === below ? last : { above, below }));
    };
    const sizes = new ResizeObserver(measure);
    sizes.observe(bar);
    bar.addEventListener('scroll', measure);
    return () => {
      sizes.disconnect();
      bar.removeEventListener('scroll', measure);
    };
  }, []);

  return (
    <div className="relative h-full shrink-0">
      <nav
        ref={watch}
        aria-label="자산 종류"
        className="scrollbar-hidden flex h-full flex-col gap-1 overflow-y-auto p-1.5"
      >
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
      </nav>
      {hidden.above && <div className={cn(FADE, 'top-0 bg-linear-to-b')} />}
      {hidden.below && <div className={cn(FADE, 'bottom-0 bg-linear-to-t')} />}
    </div>
  );
}
