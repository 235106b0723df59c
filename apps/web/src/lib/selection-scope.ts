/** A surface that can hold a selection. Only one of the page holds it at a time. */
export interface SelectionScopeEntry {
  hasSelection(): boolean;
  clear(): void;
  /** Clears only the most specific level, such as keyframes before their clip. */
  clearActive?(): void;
}

let active: SelectionScopeEntry | null = null;

/** Gives a surface the page's selection and clears the one that held it; gives the release. */
export function activateScope({ entry }: { entry: SelectionScopeEntry }): () => void {
  if (active !== entry) active?.clear();
  active = entry;
  return () => {
    if (active === entry) active = null;
  };
}

export function clearActiveScope(): boolean {
  if (!active?.hasSelection()) return false;
  if (active.clearActive) active.clearActive();
  else active.clear();
  return true;
}
