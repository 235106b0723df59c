/*
 * Checks the rows that `listShortcuts` makes from the default keys and from an unknown action,
 * without rendering anything.
 */
import { expect, test } from 'vitest';
import { type ActionId, getDefaultShortcuts } from './actions.ts';
import type { KeyString } from './keys.ts';
import { listShortcuts } from './shortcuts-help.ts';

test('each action has one row with its keys as people read them, by category and name', () => {
  const shortcuts = listShortcuts(getDefaultShortcuts());
  // Fewer rows than bound keys, since keys such as `space` and `k` share the row of their action.
  expect(shortcuts).toHaveLength(23);
  expect(shortcuts.find(({ id }) => id === 'toggle-play')?.keys).toEqual(['Space', 'k']);
  expect(shortcuts.find(({ id }) => id === 'redo')?.keys).toEqual(['Ctrl+Shift+z', 'Ctrl+y']);
  expect(shortcuts[0]?.category).toBe('controls');
});

test('a stored key of an action that no longer exists is left out', () => {
  const bindings = new Map<KeyString, ActionId>([['x', 'gone' as ActionId]]);
  expect(listShortcuts(bindings)).toEqual([]);
});
