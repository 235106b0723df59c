/** Stored key bindings of older versions: each step takes one version's record to the next. */

export type StoredBindings = Readonly<Record<string, string | undefined>>;

/**
 * `isCustomized` decides in the store whether the bindings are used at all.
 */
export interface StoredKeybindings {
  readonly keybindings: StoredBindings;
  readonly isCustomized: boolean;
}

type Step = (bindings: StoredBindings) => StoredBindings;

/**
 * Makes a step that replaces action names and keeps the keys; a name that is not listed, or an
 * undefined one, passes through.
 */
const rename =
  (names: Readonly<Record<string, string>>): Step =>
  (bindings) =>
    Object.fromEntries(
      Object.entries(bindings).map(([key, action]) => [key, (action && names[action]) ?? action]),
    );

/**
 * Indexed by the version a record has before the step. Versions without an entry, such as 0 and 1,
 * pass unchanged.
 */
const STEPS: Readonly<Record<number, Step>> = {
  2: rename({
    'split-selected': 'split',
    'split-selected-left': 'split-left',
    'split-selected-right': 'split-right',
  }),
  3: rename({ 'paste-selected': 'paste-copied' }),
  // An Escape without an action gets `deselect-all` here, which the next step turns into
  // `cancel-interaction`; the order matters.
  4: (bindings) => (bindings.escape ? bindings : { ...bindings, escape: 'deselect-all' }),
  5: (bindings) =>
    bindings.escape === 'deselect-all' ? { ...bindings, escape: 'cancel-interaction' } : bindings,
  6: rename({ 'split-element': 'split' }),
};

export const CURRENT_VERSION = 7;

export function migrateKeybindings(stored: unknown, storedVersion: number): unknown {
  // Malformed data goes back as it came; the store's merge makes the same check and falls back to
  // the defaults.
  if (!isStoredKeybindings(stored)) return stored;
  let { keybindings } = stored;
  // Version 5 runs steps 5 and 6; version 7 or higher runs none.
  for (let version = storedVersion; version < CURRENT_VERSION; version++) {
    keybindings = STEPS[version]?.(keybindings) ?? keybindings;
  }
  return { ...stored, keybindings };
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/**
 * Undefined actions pass, since the store drops them when it builds its map.
 */
export const isStoredKeybindings = (stored: unknown): stored is StoredKeybindings =>
  isRecord(stored) &&
  typeof stored.isCustomized === 'boolean' &&
  isRecord(stored.keybindings) &&
  Object.values(stored.keybindings).every((action) => action === undefined || typeof action === 'string');
