/** The first item of each key, in order. */
export function uniqueBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): Item[] {
  const seen = new Set<string>();
  return items.filter((item) => {
    const key = keyOf(item);
    return !seen.has(key) && seen.add(key);
  });
}

/** The last item of each id, in the place of the first. */
export function mergeControllerInputItemsById<Item extends { id: string }>(
  items: readonly Item[],
): Item[] {
  return [...new Map(items.map((item) => [item.id, item])).values()];
}
