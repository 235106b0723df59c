/** What the id of a key says: presets and fades name theirs, so that they are found again. */
interface Named {
  readonly id: string;
}

export const isNamedKey = ({ id }: Named): boolean => id.startsWith('tavo-');
export const isLoopKey = ({ id }: Named): boolean => id.startsWith('tavo-anim-loop-');

/**
 * Whether a preset or fade wrote the key for the clip's start or end. Older projects name only the silent key of a
 * sound's fade: the loud one is its neighbour.
 */
export const isEntranceKey = ({ id }: Named, index: number, keys: readonly Named[]): boolean =>
  /^tavo-(?:anim|fade)-in\b/.test(id) || keys[index - 1]?.id === 'tavo-fade-in';
export const isExitKey = ({ id }: Named, index: number, keys: readonly Named[]): boolean =>
  /^tavo-(?:anim|fade)-out\b/.test(id) || keys[index + 1]?.id === 'tavo-fade-out';
