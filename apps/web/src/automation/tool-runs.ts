import { create } from 'zustand';

export type ClipJob = 'scenes' | 'silence' | 'beats';

interface ToolRuns {
  /** These three take turns. */
  readonly job: ClipJob | null;
  /** What the run is doing, in words for the user. These two take turns as well: both recognise speech. */
  readonly captionsStep: string | null;
  readonly shortsStep: string | null;
}

/** What runs in this page: a run outlives the panel or menu that started it. */
export const useToolRuns = create<ToolRuns>(() => ({ job: null, captionsStep: null, shortsStep: null }));
