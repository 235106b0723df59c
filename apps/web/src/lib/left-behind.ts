/** Of many things, those beyond the `enough` newest that nobody has used for a while. `lastUsed` counts milliseconds. */
export const leftBehind = <Item extends { readonly lastUsed: number }>(
  items: Iterable<Item>,
  { enough, idleMs }: { enough: number; idleMs: number },
): Item[] =>
  [...items]
    .sort((a, b) => b.lastUsed - a.lastUsed)
    .slice(enough)
    .filter(({ lastUsed }) => Date.now() - lastUsed >= idleMs);
