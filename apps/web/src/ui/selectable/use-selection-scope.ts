import { useEffect } from 'react';
import { activateScope } from '../../lib/selection-scope.ts';
import { useCommittedRef } from '../../lib/use-committed-ref.ts';
import { useSelectionContext } from './selection-context.ts';

/** Lets the list around it take the page's selection: what was selected elsewhere is cleared. */
export function useSelectionScope(): void {
  const context = useSelectionContext();
  const latest = useCommittedRef(context);
  const hasSelection = context.selectedIds.length > 0;
  useEffect(() => {
    if (!hasSelection) return;
    return activateScope({
      entry: {
        hasSelection: () => latest.current.selectedIds.length > 0,
        clear: () => latest.current.clearSelection(),
      },
    });
  }, [hasSelection, latest]);
}
