import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { preferencesStorage } from '../../lib/preferences-storage.ts';
import type { EditPointRef } from '../../model/timeline/edit-points.ts';

interface Preferences {
  readonly snappingEnabled: boolean;
  /** After each edit, later clips close the gaps that it left. */
  readonly rippleEditingEnabled: boolean;
}

interface TimelineState extends Preferences {
  /** The clips whose keyframe lanes are open. */
  readonly expandedElementIds: ReadonlySet<string>;
  readonly selectedEditPoint: EditPointRef | null;

  toggleSnapping(): void;
  toggleRippleEditing(): void;
  toggleElementExpanded(elementId: string): void;
  setSelectedEditPoint(point: EditPointRef | null): void;
}

export const useTimelineStore = create<TimelineState>()(
  persist(
    (set, get) => ({
      snappingEnabled: true,
      rippleEditingEnabled: false,
      expandedElementIds: new Set(),
      selectedEditPoint: null,

      toggleSnapping: () => set({ snappingEnabled: !get().snappingEnabled }),
      toggleRippleEditing: () => set({ rippleEditingEnabled: !get().rippleEditingEnabled }),
      toggleElementExpanded: (elementId) => {
        const expandedElementIds = new Set(get().expandedElementIds);
        if (!expandedElementIds.delete(elementId)) expandedElementIds.add(elementId);
        set({ expandedElementIds });
      },
      setSelectedEditPoint: (selectedEditPoint) => set({ selectedEditPoint }),
    }),
    {
      name: 'timeline-store',
      storage: createJSONStorage(() => preferencesStorage),
      partialize: ({ snappingEnabled, rippleEditingEnabled }): Preferences => ({
        snappingEnabled,
        rippleEditingEnabled,
      }),
    },
  ),
);
