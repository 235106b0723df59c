/** A browser that finds a database's file damaged starts it anew, empty, and says so only once. */
import { preferencesStorage } from '../lib/preferences-storage.ts';

const listeners = new Set<() => void>();
const markOf = (dbName: string) => `database-lost:${dbName}`;

export function reportDataLoss(dbName: string): void {
  preferencesStorage.setItem(markOf(dbName), new Date().toISOString());
  for (const listener of listeners) listener();
}

/** From then on, what the database doesn't know of may still be wanted. */
export const hasLostData = (dbName: string): boolean => preferencesStorage.getItem(markOf(dbName)) !== null;

export function onDataLoss(listener: () => void): void {
  listeners.add(listener);
}
