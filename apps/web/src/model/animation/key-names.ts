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
 * Whether a preset or fade wrote the key for the clip's start or end. What runs across the canvas does so from one to
 * the other.
 */
export const isEntranceKey = ({ id }: Named, index: number, keys: readonly Named[]): boolean =>
  /^tavo-(?:anim-in|fade-in|anim-loop-0-(?:ticker-crawl|credits-roll))\b/.test(id) ||
  isBesideOnlyKey(keys, index - 1, 'tavo-fade-in');
export const isExitKey = ({ id }: Named, index: number, keys: readonly Named[]): boolean =>
  /^tavo-(?:anim-out|fade-out|anim-loop-1-(?:ticker-crawl|credits-roll))\b/.test(id) ||
  isBesideOnlyKey(keys, index + 1, 'tavo-fade-out');
