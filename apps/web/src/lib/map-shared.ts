/** `map` that gives back the same list when no item changed, so that views can skip by identity. */
export function mapShared<Item>(
  items: readonly Item[],
  update: (item: Item, index: number) => Item,
): readonly Item[] {
  const updated = items.map(update);
  return updated.every((item, index) => item === items[index]) ? items : updated;
}
