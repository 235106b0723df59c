/*
 * Holds the table of actions with their default keys, and derives the types for calling them from
 * that same table. ACTIONS is the source: its keys become ActionId and its `args` become
 * ActionArgs, so a new entry is enough to make an action known to the compiler. Keys live in a
 * separate ordered list, which is read in two directions: from an action to its keys, and from a
 * key to its action.
 */
import type { KeyString } from './keys.ts';

/**
 * ACTIONS is tested against this shape by `satisfies` and not by an annotation. An annotation
 * would widen the keys to `string` and the argument kinds to their union, and ActionId and
 * ActionArgs could no longer be derived.
 */
interface ActionEntry {
  readonly description: string;
  readonly category: ActionCategory;
  /** The names and kinds of the arguments; calling an action does not test them. */
  readonly args?: Readonly<Record<string, keyof ArgumentKinds>>;
}

export type ActionCategory =
  'playback' | 'navigation' | 'editing' | 'selection' | 'controls' | 'timeline' | 'history' | 'assets';

/**
 * Translates the kind names written in the table into real types; 'string[]' is just a property
 * name here. A new kind has to be added here before an action can use it. For
 * 'remove-media-assets' the result is `{ projectId: string; assetIds: readonly string[] }`.
 */
interface ArgumentKinds {
  number: number;
  string: string;
  'string[]': readonly string[];
}

/** Everything a person can ask of the editor by key, menu, toolbar or the host window. */
export const ACTIONS = {
  'toggle-play': { description: 'Play/Pause', category: 'playback' },
  'stop-playback': { description: 'Stop playback', category: 'playback' },
  'seek-forward': {
    description: 'Seek forward 1 second',
    category: 'playback',
    args: { seconds: 'number' },
  },
  'seek-backward': {
    description: 'Seek backward 1 second',
    category: 'playback',
    args: { seconds: 'number' },
  },
  'frame-step-forward': { description: 'Frame step forward', category: 'navigation' },
  'frame-step-backward': { description: 'Frame step backward', category: 'navigation' },
  'jump-forward': {
    description: 'Jump forward 5 seconds',
    category: 'navigation',
    args: { seconds: 'number' },
  },
  'jump-backward': {
    description: 'Jump backward 5 seconds',
    category: 'navigation',
    args: { seconds: 'number' },
  },
  'goto-start': { description: 'Go to timeline start', category: 'navigation' },
  'goto-end': { description: 'Go to timeline end', category: 'navigation' },
  split: { description: 'Split elements at playhead', category: 'editing' },
  'split-left': { description: 'Split and remove left', category: 'editing' },
  'split-right': { description: 'Split and remove right', category: 'editing' },
  'delete-selected': { description: 'Delete current selection', category: 'editing' },
  'copy-selected': { description: 'Copy selected elements', category: 'editing' },
  'paste-copied': { description: 'Paste elements at playhead', category: 'editing' },
  'toggle-snapping': { description: 'Toggle snapping', category: 'editing' },
  'toggle-ripple-editing': { description: 'Toggle ripple editing', category: 'editing' },
  'toggle-source-audio': { description: 'Extract or recover source audio', category: 'editing' },
  'select-all': { description: 'Select all elements', category: 'selection' },
  'cancel-interaction': { description: 'Cancel current interaction', category: 'controls' },
  'deselect-all': { description: 'Deselect all elements', category: 'selection' },
  'duplicate-selected': { description: 'Duplicate selected element', category: 'selection' },
  'toggle-elements-muted-selected': { description: 'Mute/unmute selected elements', category: 'selection' },
  'toggle-elements-visibility-selected': {
    description: 'Show/hide selected elements',
    category: 'selection',
  },
  'toggle-bookmark': { description: '재생헤드에 마커 넣기/빼기', category: 'timeline' },
  'apply-default-transition': {
    description: '고른 클립 경계에 기본 전환(디졸브) 넣기',
    category: 'timeline',
  },
  undo: { description: 'Undo', category: 'history' },
  redo: { description: 'Redo', category: 'history' },
  'remove-media-asset': {
    description: 'Remove media asset',
    category: 'assets',
    args: { projectId: 'string', assetId: 'string' },
  },
  'remove-media-assets': {
    description: 'Remove media assets',
    category: 'assets',
    args: { projectId: 'string', assetIds: 'string[]' },
  },
} as const satisfies Record<string, ActionEntry>;

export type ActionId = keyof typeof ACTIONS;

/** What an action is called with: `{ seconds: number }` for "jump-forward", nothing for "undo". */
export type ActionArgs<Id extends ActionId> = (typeof ACTIONS)[Id] extends { readonly args: infer Kinds }
  ? { readonly [Name in keyof Kinds]: ArgumentKinds[Kinds[Name] & keyof ArgumentKinds] }
  : undefined;

/** The order is that of an action's keys wherever they are listed. */
const DEFAULT_SHORTCUTS: readonly (readonly [ActionId, readonly KeyString[]])[] = [
  ['toggle-play', ['space', 'k']],
  ['seek-forward', ['l']],
  ['seek-backward', ['j']],
  ['frame-step-forward', ['right']],
  ['frame-step-backward', ['left']],
  ['jump-forward', ['shift+right']],
  ['jump-backward', ['shift+left']],
  ['goto-start', ['home', 'enter']],
  ['goto-end', ['end']],
  ['split', ['s']],
  ['split-left', ['q']],
  ['split-right', ['w']],
  ['delete-selected', ['backspace', 'delete']],
  ['copy-selected', ['ctrl+c']],
  ['paste-copied', ['ctrl+v']],
  ['toggle-snapping', ['n']],
  ['toggle-bookmark', ['m']],
  ['apply-default-transition', ['ctrl+shift+d']],
  ['select-all', ['ctrl+a']],
  ['cancel-interaction', ['escape']],
  ['duplicate-selected', ['ctrl+d']],
  ['undo', ['ctrl+z']],
  ['redo', ['ctrl+shift+z', 'ctrl+y']],
];

export interface ActionDefinition extends ActionEntry {
  /**
   * Left out, not empty, for an action without default keys, such as 'stop-playback'.
   */
  readonly defaultShortcuts?: readonly KeyString[];
}

export function getActionDefinition({ action }: { action: ActionId }): ActionDefinition {
  // The wider type lets `args` be read on any entry, although many entries do not have it.
  const entry: ActionEntry = ACTIONS[action];
  // Only the first pair of an action is found. All its keys must therefore stand in one pair; a
  // second pair would be missed here but still counted by `getDefaultShortcuts`.
  const defaultShortcuts = DEFAULT_SHORTCUTS.find(([id]) => id === action)?.[1];
  // Without default keys the caller gets the table's own object and not a copy, so it must not be
  // changed.
  return defaultShortcuts ? { ...entry, defaultShortcuts } : entry;
}

/**
 * Turns the list around: 'space' and 'k' both lead to 'toggle-play'. A key listed under two
 * actions would silently go to the later one, as a Map keeps the last value for a key. Each call
 * builds a new Map, so a caller may alter its own.
 */
export const getDefaultShortcuts = (): Map<KeyString, ActionId> =>
  new Map(DEFAULT_SHORTCUTS.flatMap(([action, keys]) => keys.map((key) => [key, action] as const)));
