import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { preferencesStorage } from '../../lib/preferences-storage.ts';

/**
 * Percent of the group that a panel shares:
 *
 *     ┌───────┬─────────┬────────────┐
 *     │ tools │ preview │ properties │  mainContent
 *     ├───────┴─────────┴────────────┤
 *     │           timeline           │  timeline
 *     └──────────────────────────────┘
 */
export interface PanelSizes {
  readonly tools: number;
  readonly preview: number;
  readonly properties: number;
  readonly mainContent: number;
  readonly timeline: number;
}

interface PanelState {
  readonly panels: PanelSizes;
  setPanels(sizes: Partial<PanelSizes>): void;
}

export const DEFAULT_PANELS: PanelSizes = {
  tools: 25,
  preview: 50,
  properties: 25,
  mainContent: 50,
  timeline: 50,
};

/** Before version 2 the sizes stood side by side, the upper ones under longer names at first. */
export function migratePanelSizes(stored: unknown): Pick<PanelState, 'panels'> {
  if (typeof stored !== 'object' || stored === null) return { panels: DEFAULT_PANELS };
  if ('panels' in stored && typeof stored.panels === 'object') {
    return { panels: { ...DEFAULT_PANELS, ...stored.panels } };
  }
  const flat = stored as Partial<Record<string, number>>;
  const read = (name: keyof PanelSizes) => flat[name] ?? flat[`${name}Panel`] ?? DEFAULT_PANELS[name];
  return {
    panels: {
      tools: read('tools'),
      preview: read('preview'),
      properties: read('properties'),
      mainContent: read('mainContent'),
      timeline: read('timeline'),
    },
  };
}

export const usePanelStore = create<PanelState>()(
  persist(
    (set, get) => ({
      panels: DEFAULT_PANELS,
      setPanels: (sizes) => set({ panels: { ...get().panels, ...sizes } }),
    }),
    {
      name: 'panel-sizes',
      version: 2,
      storage: createJSONStorage(() => preferencesStorage),
      partialize: ({ panels }) => ({ panels }),
      migrate: migratePanelSizes,
    },
  ),
);
