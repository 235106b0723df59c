/*
 * Loads a fresh copy of the store for each case, on top of a local storage kept in a map, and
 * checks which stored bindings come through, how conflicts are found and how overlays are counted.
 * `openWith` puts the storage in place before it imports the store, because the store reads its
 * saved state while its module loads. Every call replaces `storage`, so anything to be carried
 * over has to be read out first.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { getActionDefinition } from './actions.ts';

const STORED = 'framora-keybindings';
let storage: Map<string, string>;

/** The store as a page finds it that opens with this in local storage. */
async function openWith(stored?: { version: number; state: unknown }) {
  // Without this the import would return the module already loaded, with the state of an earlier
  // test.
  vi.resetModules();
  // Without `stored` the map is empty, as on a first visit.
  storage = new Map(stored && [[STORED, JSON.stringify(stored)]]);
  vi.stubGlobal('localStorage', {
    getItem: (name: string) => storage.get(name) ?? null,
    setItem: (name: string, value: string) => storage.set(name, value),
  });
  const { useKeybindingsStore } = await import('./keybindings-store.ts');
  return useKeybindingsStore;
}

// The outer function runs before each test and only returns the cleanup, which runs after it.
beforeEach(() => () => vi.unstubAllGlobals());

test('a changed key keeps its place, survives a reload and can be reset', async () => {
  const store = await openWith();
  expect(store.getState().keybindings.size).toBe(27);
  expect(getActionDefinition({ action: 'toggle-play' }).defaultShortcuts).toEqual(['space', 'k']);

  store.getState().updateKeybinding({ key: 'k', action: 'undo' });
  // Setting a key that a map already holds keeps its position, so `k` stays second although its
  // action changed.
  expect([...store.getState().keybindings.keys()].slice(0, 3)).toEqual(['space', 'k', 'l']);
  expect(store.getState().getKeybindingsForAction('toggle-play')).toEqual(['space']);

  // The argument is evaluated before `openWith` replaces `storage`, so this is what the first
  // store saved.
  const reloaded = await openWith(JSON.parse(storage.get(STORED) ?? ''));
  expect(reloaded.getState().exportKeybindings()).toEqual(store.getState().exportKeybindings());
  expect(reloaded.getState().isCustomized).toBe(true);
  reloaded.getState().resetToDefaults();
  expect(reloaded.getState().keybindings.get('k')).toBe('toggle-play');
});

test('a key conflicts only with another action', async () => {
  const { validateKeybinding } = (await openWith()).getState();
  expect(validateKeybinding({ key: 'k', action: 'split' })?.existingAction).toBe('toggle-play');
  expect(validateKeybinding({ key: 'k', action: 'toggle-play' })).toBeNull();
  expect(validateKeybinding({ key: 'x', action: 'split' })).toBeNull();
});

// The number is the stored version. From 3, a missing Escape first becomes `deselect-all`, then
// `cancel-interaction`; from 8 no step runs, so the old name stays.
test.each([
  ['an unbound Escape', 3, { s: 'split-element' }, { s: 'split', escape: 'cancel-interaction' }],
  ['an own Escape', 3, { escape: 'undo' }, { escape: 'undo' }],
  [
    'older names',
    0,
    { s: 'split-selected', v: 'paste-selected', escape: 'deselect-all' },
    {
      s: 'split',
      v: 'paste-copied',
      escape: 'cancel-interaction',
    },
  ],
  ['a newer version', 8, { s: 'split-selected' }, { s: 'split-selected' }],
])('bindings stored with %s come forward', async (_what, version, keybindings, expected) => {
  const store = await openWith({ version, state: { keybindings, isCustomized: true } });
  expect(store.getState().exportKeybindings()).toEqual(expected);
});

test.each([
  ['an uncustomised map', { keybindings: { s: 'undo' }, isCustomized: false }],
  ['no mark', { keybindings: { s: 'undo' } }],
  ['damaged bindings', { keybindings: 'x', isCustomized: true }],
])('%s gives the default keys', async (_what, state) => {
  // The version is the current one, so no migration runs and the merge alone has to turn these
  // down.
  const store = await openWith({ version: 7, state });
  expect(store.getState().keybindings.size).toBe(27);
  expect(store.getState().isCustomized).toBe(false);
});

test('overlays count once each, and closing an unknown one changes nothing', async () => {
  const store = await openWith();
  const { openOverlay, closeOverlay } = store.getState();
  openOverlay('menu');
  openOverlay('menu');
  openOverlay('dialog');
  closeOverlay('other');
  // `menu` counts once although opened twice, and closing `other` removes nothing, which leaves
  // `menu` and `dialog`.
  expect(store.getState().overlayDepth).toBe(2);
  closeOverlay('menu');
  expect(store.getState().openOverlayIds).toEqual(['dialog']);
});
