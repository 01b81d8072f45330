import { setImmediate } from "node:timers/promises";

/** Hands out many items in parts, and lets other work of the process run in between. */
export async function* sliceForOthers<Item>(
  items: Iterable<Item>,
  itemsPerSlice = 1_000,
): AsyncGenerator<Item[]> {
  const all = [...items];
  for (let start = 0; start < all.length; start += itemsPerSlice) {
    yield all.slice(start, start + itemsPerSlice);
    await setImmediate();
  }
}
