/*
 * Keeps the map from keys to actions together with the states that pause shortcuts, and saves the
 * map in the browser. Saved data passes through `migrate` when its version differs, then through
 * `merge`, which takes it only if it is well formed and marked as customised. Changes to single
 * keys and imports go through `customize`, which sets that mark; a reset clears it. Pausing states
 * are never saved, so a reload starts without them.
 */
import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { preferencesStorage } from '../lib/preferences-storage.ts';
import { type ActionId, getDefaultShortcuts } from './actions.ts';
import {
  CURRENT_VERSION,
  isStoredKeybindings,
  migrateKeybindings,
  type StoredBindings,
} from './keybindings-migrations.ts';
import { getKeybindingString, type KeyString } from './keys.ts';

/**
 * A key has one action, while an action may have several keys.
 */
type Keybindings = ReadonlyMap<KeyString, ActionId>;

interface Binding {
  readonly key: KeyString;
  readonly action: ActionId;
}

export interface KeybindingConflict {
  readonly key: KeyString;
  readonly existingAction: ActionId;
  readonly newAction: ActionId;
}

interface KeybindingsState {
  /** Replaced by a new map with every change. */
  readonly keybindings: Keybindings;
  /**
   * Also true after a key is removed, or set to the action it already had.
   */
  readonly isCustomized: boolean;
  /** Shortcuts pause while a dialog or menu is open, a project loads or a new shortcut is recorded. */
  readonly openOverlayIds: readonly string[];
  /**
   * Always the length of `openOverlayIds`; `setOverlays` writes both in one step so that they
   * cannot differ.
   */
  readonly overlayDepth: number;
  readonly isLoadingProject: boolean;
  readonly isRecording: boolean;

  openOverlay(id: string): void;
  closeOverlay(id: string): void;
  setLoadingProject(isLoading: boolean): void;
  setIsRecording(isRecording: boolean): void;
  updateKeybinding(binding: Binding): void;
  removeKeybinding(key: KeyString): void;
  resetToDefaults(): void;
  importKeybindings(bindings: StoredBindings): void;
  exportKeybindings(): Record<string, ActionId>;
  /**
   * Only reports; `updateKeybinding` does not ask it and simply replaces the action of a key in
   * use.
   */
  validateKeybinding(binding: Binding): KeybindingConflict | null;
  getKeybindingsForAction(action: ActionId): KeyString[];
  getKeybindingString(event: KeyboardEvent): KeyString | null;
}

/**
 * Drops entries whose action is undefined or empty, so each key in the map has an action.
 */
const toKeybindings = (bindings: StoredBindings): Keybindings =>
  new Map(Object.entries(bindings).filter(([, action]) => action) as [KeyString, ActionId][]);

export const useKeybindingsStore = create<KeybindingsState>()(
  persist(
    (set, get) => {
      const setOverlays = (openOverlayIds: readonly string[]) =>
        set({ openOverlayIds, overlayDepth: openOverlayIds.length });
      const customize = (keybindings: Keybindings) => set({ keybindings, isCustomized: true });

      return {
        keybindings: getDefaultShortcuts(),
        isCustomized: false,
        openOverlayIds: [],
        overlayDepth: 0,
        isLoadingProject: false,
        isRecording: false,

        openOverlay: (id) => {
          const ids = get().openOverlayIds;
          // Ids are kept once, so a single close undoes repeated opens of the same overlay.
          if (!ids.includes(id)) setOverlays([...ids, id]);
        },
        closeOverlay: (id) => {
          const ids = get().openOverlayIds;
          if (ids.includes(id)) setOverlays(ids.filter((one) => one !== id));
        },
        setLoadingProject: (isLoadingProject) => set({ isLoadingProject }),
        setIsRecording: (isRecording) => set({ isRecording }),

        // A copy, because subscribers compare references and would miss a change made inside the
        // old map. A bound key keeps its place; a new one goes to the end.
        updateKeybinding: ({ key, action }) => customize(new Map(get().keybindings).set(key, action)),
        removeKeybinding: (key) =>
          customize(new Map([...get().keybindings].filter(([bound]) => bound !== key))),
        resetToDefaults: () => set({ keybindings: getDefaultShortcuts(), isCustomized: false }),
        importKeybindings: (bindings) => {
          // Thrown before anything is set, so the present bindings survive. A valid import
          // replaces them all rather than adding to them.
          if ('' in bindings) throw new Error('Invalid key format: ');
          customize(toKeybindings(bindings));
        },
        exportKeybindings: () => Object.fromEntries(get().keybindings),

        validateKeybinding: ({ key, action }) => {
          const existingAction = get().keybindings.get(key);
          // Null both for a free key and for one that already has this action.
          if (!existingAction || existingAction === action) return null;
          return { key, existingAction, newAction: action };
        },
        getKeybindingsForAction: (action) =>
          [...get().keybindings].filter(([, bound]) => bound === action).map(([key]) => key),
        getKeybindingString,
      };
    },
    {
      name: 'framora-keybindings',
      version: CURRENT_VERSION,
      storage: createJSONStorage(() => preferencesStorage),
      // A map would turn into `{}` as JSON, hence the plain object.
      partialize: ({ keybindings, isCustomized }) => ({
        keybindings: Object.fromEntries(keybindings),
        isCustomized,
      }),
      migrate: migrateKeybindings,
      // Whoever never changed a key always gets the newest defaults, whatever was stored.
      merge: (stored, initial) =>
        isStoredKeybindings(stored) && stored.isCustomized
          ? { ...initial, keybindings: toKeybindings(stored.keybindings), isCustomized: true }
          : initial,
    },
  ),
);
