/** Each saved workflow opens with the view that it was left with. */
import { readStoredRecord, writeStored } from '../../../lib/base/storage.ts';
import type { View } from '../rules/geometry.ts';

const KEY = 'wk_views';
const MOST_VIEWS = 50;

export function storedView(workflowId: string): View | undefined {
  const { x, y, z } = (readStoredRecord(KEY)[workflowId] ?? {}) as View;
  return [x, y, z].every(Number.isFinite) && z > 0.05 && z <= 8 ? { x, y, z } : undefined;
}

export function storeView(workflowId: string, view: View): void {
  const views = Object.entries({ ...readStoredRecord(KEY), [workflowId]: view });
  writeStored(KEY, JSON.stringify(Object.fromEntries(views.slice(-MOST_VIEWS))));
}
