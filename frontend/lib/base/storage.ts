/** The browser's local storage, for what may be lost: it can be switched off, full or damaged. */
import { parseRecord } from './text.ts';

/** Empty when absent. */
export function readStored(key: string): string {
  try {
    return localStorage.getItem(key) ?? '';
  } catch {
    return '';
  }
}

/** Empty when absent or unreadable. */
export const readStoredRecord = (key: string): Record<string, unknown> => parseRecord(readStored(key)) ?? {};

/** Whether the text was kept. */
export function writeStored(key: string, text: string): boolean {
  try {
    localStorage.setItem(key, text);
    return true;
  } catch {
    return false;
  }
}
