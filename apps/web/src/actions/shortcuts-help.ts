/*
 * Turns the map from keys to actions into sorted rows for display, one for each known action that
 * has a key. Keys are formatted and gathered by action first, then joined with the action's
 * description and category. The hook feeds in the store's current map and builds new rows only
 * when that map is replaced.
 */
import { useMemo } from 'react';
import { getPlatformAlternateKey, getPlatformSpecialKey } from '../lib/platform.ts';
import { ACTIONS, type ActionCategory, type ActionId } from './actions.ts';
import { useKeybindingsStore } from './keybindings-store.ts';
import type { KeyString } from './keys.ts';

/** One row of the list of shortcuts. */
export interface ShortcutHelpItem {
  readonly id: ActionId;
  readonly action: ActionId;
  /** As people read them, such as "Ctrl+Shift+z". */
  readonly keys: readonly string[];
  readonly description: string;
  readonly category: ActionCategory;
}

/**
 * Parts not listed, such as letters and digits, are shown as they are. Ctrl and Alt are added
 * later because their names depend on the platform.
 */
const SHOWN: Readonly<Record<string, string>> = {
  shift: 'Shift',
  left: '←',
  right: '→',
  up: '↑',
  down: '↓',
  space: 'Space',
  home: 'Home',
  enter: 'Enter',
  end: 'End',
  delete: 'Delete',
  backspace: 'Backspace',
};

/**
 * No key name contains a plus sign, so splitting is unambiguous: `shift+right` becomes `Shift+→`.
 */
function formatKeyString(key: KeyString): string {
  const shown = { ...SHOWN, ctrl: getPlatformSpecialKey(), alt: getPlatformAlternateKey() };
  return key
    .split('+')
    .map((part) => shown[part as keyof typeof shown] ?? part)
    .join('+');
}

export function listShortcuts(keybindings: ReadonlyMap<KeyString, ActionId>): ShortcutHelpItem[] {
  const keysOf = new Map<ActionId, string[]>();
  for (const [key, action] of keybindings) {
    // Keys stay in the order of the map, so `toggle-play` lists Space before `k`.
    keysOf.set(action, [...(keysOf.get(action) ?? []), formatKeyString(key)]);
  }
  // Unknown actions must go before the rows are built, because reading the description of a
  // missing definition would throw.
  return [...keysOf]
    .filter(([action]) => action in ACTIONS)
    .map(([action, keys]) => {
      const { description, category } = ACTIONS[action];
      return { id: action, action, keys, description, category };
    })
    .sort((a, b) => a.category.localeCompare(b.category) || a.description.localeCompare(b.description));
}

/** The current shortcuts, for lists and for the hints of toolbars. */
export function useKeyboardShortcutsHelp(): { shortcuts: readonly ShortcutHelpItem[] } {
  // Selecting just the map keeps an opening menu or dialog from rendering the component again.
  const keybindings = useKeybindingsStore((state) => state.keybindings);
  return { shortcuts: useMemo(() => listShortcuts(keybindings), [keybindings]) };
}
