import { create } from 'zustand';
import type { ElementType } from '../../model/elements/types.ts';

export type PropertiesTabId =
  'text' | 'transform' | 'audio' | 'speed' | 'effects' | 'color' | 'chroma' | 'masks' | 'graphic';

interface PropertiesState {
  /** The tab that was chosen last, for all clips of a type. */
  readonly activeTabPerType: Readonly<Partial<Record<ElementType, PropertiesTabId>>>;
  setActiveTab(choice: { elementType: ElementType; tabId: PropertiesTabId }): void;
}

export const usePropertiesStore = create<PropertiesState>()((set) => ({
  activeTabPerType: {},
  setActiveTab: ({ elementType, tabId }) =>
    set(({ activeTabPerType }) => ({ activeTabPerType: { ...activeTabPerType, [elementType]: tabId } })),
}));
