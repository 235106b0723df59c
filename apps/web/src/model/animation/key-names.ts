/** What the id of a key says: presets and fades name theirs, so that they are found again. */
interface Named {
  readonly id: string;
}

export const isNamedKey = ({ id }: Named): boolean => id.startsWith('tavo-');
export const isLoopKey = ({ id }: Named): boolean => id.startsWith('tavo-anim-loop-');

/** Older projects name only the silent key of a sound's fade: the loud one is its neighbour. */
const isBesideOnlyKey = (keys: readonly Named[], neighbour: number, fade: 'tavo-fade-in' | 'tavo-fade-out') =>
  keys[neighbour]?.id === fade && !keys.some(({ id }) => id === `${fade}-level`);

/**
 * Whether a ticker or credits start or end with the key: they run across the canvas from one end of the clip to the
 * other. Older projects don't name them, but no other loop has only two keys.
 */
const isEndOfRun = ({ id }: Named, keys: readonly Named[], end: '0' | '1') =>
  /^tavo-anim-loop-(\d)(?:-ticker-crawl|-credits-roll)?$/.exec(id)?.[1] === end &&
  keys.filter(isLoopKey).length === 2;

/** Whether a preset or fade wrote the key for the clip's start or end. */
export const isEntranceKey = (key: Named, index: number, keys: readonly Named[]): boolean =>
  /^tavo-(?:anim|fade)-in\b/.test(key.id) ||
  isBesideOnlyKey(keys, index - 1, 'tavo-fade-in') ||
  isEndOfRun(key, keys, '0');
export const isExitKey = (key: Named, index: number, keys: readonly Named[]): boolean =>
  /^tavo-(?:anim|fade)-out\b/.test(key.id) ||
  isBesideOnlyKey(keys, index + 1, 'tavo-fade-out') ||
  isEndOfRun(key, keys, '1');
