import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { preferencesStorage } from '../../lib/preferences-storage.ts';

/** In the order of the tab bar. */
export const TAB_KEYS = ['media', 'sounds', 'text', 'effects', 'automation', 'settings'] as const;
export type AssetsPanelTab = (typeof TAB_KEYS)[number];

export type MediaViewMode = 'grid' | 'list';
export type MediaSortKey = 'name' | 'type' | 'duration' | 'size';
export type SortOrder = 'asc' | 'desc';

interface Preferences {
  readonly mediaViewMode: MediaViewMode;
  readonly mediaSortBy: MediaSortKey;
  readonly mediaSortOrder: SortOrder;
}

interface AssetsPanelState extends Preferences {
  readonly activeTab: AssetsPanelTab;
  /** An asset that the media tab is to scroll to and point out. */
  readonly highlightMediaId: string | null;

  setActiveTab(tab: AssetsPanelTab): void;
  requestRevealMedia(mediaId: string): void;
  clearHighlight(): void;
  setMediaViewMode(mode: MediaViewMode): void;
  setMediaSort(sort: { key: MediaSortKey; order: SortOrder }): void;
}

export const useAssetsPanelStore = create<AssetsPanelState>()(
  persist(
    (set) => ({
      activeTab: 'media',
      highlightMediaId: null,
      mediaViewMode: 'grid',
      mediaSortBy: 'name',
      mediaSortOrder: 'asc',

      setActiveTab: (activeTab) => set({ activeTab }),
      requestRevealMedia: (highlightMediaId) => set({ activeTab: 'media', highlightMediaId }),
      clearHighlight: () => set({ highlightMediaId: null }),
      setMediaViewMode: (mediaViewMode) => set({ mediaViewMode }),
      setMediaSort: ({ key, order }) => set({ mediaSortBy: key, mediaSortOrder: order }),
    }),
    {
      name: 'assets-panel',
      storage: createJSONStorage(() => preferencesStorage),
      partialize: ({ mediaViewMode, mediaSortBy, mediaSortOrder }): Preferences => ({
        mediaViewMode,
        mediaSortBy,
        mediaSortOrder,
      }),
    },
  ),
);
