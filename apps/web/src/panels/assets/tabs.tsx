import { Folder, Headphones, Settings, Type, Wand, WandSparkles } from 'lucide-react';
import type { ComponentType } from 'react';
import type { AssetsPanelTab } from './assets-panel-store.ts';
import { AutomationPanel } from './automation/automation-panel.tsx';
import { EffectsPanel } from './effects/effects-panel.tsx';
import { MediaView } from './media/media-view.tsx';
import { SettingsView } from './settings/settings-view.tsx';
import { SoundsView } from './sounds/sounds-view.tsx';
import { TextView } from './text/text-view.tsx';

interface Tab {
  readonly label: string;
  readonly icon: ComponentType<{ className?: string }>;
  readonly View: ComponentType;
}

export const tabs: Readonly<Record<AssetsPanelTab, Tab>> = {
  media: { label: '미디어', icon: Folder, View: MediaView },
  sounds: { label: '사운드', icon: Headphones, View: SoundsView },
  text: { label: '텍스트', icon: Type, View: TextView },
  effects: { label: '효과', icon: WandSparkles, View: EffectsPanel },
  automation: { label: '자동화', icon: Wand, View: AutomationPanel },
  settings: { label: '설정', icon: Settings, View: SettingsView },
};
