import type { StateStorage } from 'zustand/middleware';

/**
 * Local storage for small stores of preferences. Where the browser refuses it (private windows, a full
 * disk, no browser at all), a choice lasts as long as the page: it is never worth a failure of the edit.
 */
export const preferencesStorage: StateStorage = {
  getItem: (name) => attempt(() => localStorage.getItem(name)),
  setItem: (name, value) => attempt(() => localStorage.setItem(name, value)),
  removeItem: (name) => attempt(() => localStorage.removeItem(name)),
};

function attempt<Result>(work: () => Result): Result | null {
  try {
    return work();
  } catch {
    return null;
  }
}
