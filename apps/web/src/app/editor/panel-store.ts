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

type StoredSizes = Readonly<Partial<Record<string, number>>>;

/** Of any version: before 2 the sizes stood side by side, the upper ones under longer names at first. */
export function readPanelSizes(stored: unknown): Pick<PanelState, 'panels'> {
  const { panels, ...flat } = (stored ?? {}) as { panels?: StoredSizes | null };
  const sizes: StoredSizes = panels ?? flat;
  const read = (name: keyof PanelSizes) => sizes[name] ?? sizes[`${name}Panel`] ?? DEFAULT_PANELS[name];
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
      migrate: readPanelSizes,
      merge: (stored, initial) => ({ ...initial, ...readPanelSizes(stored) }),
    },
  ),
);
