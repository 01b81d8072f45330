import { setImmediate } from "node:timers/promises";

/** Hands out many items in parts, and lets other work of the process run in between. */
export async function* sliceForOthers<Item>(
  items: Iterable<Item>,
  itemsPerSlice = 200,
): AsyncGenerator<Item[]> {
  const all = [...items];
  for (let start = 0; start < all.length; start += itemsPerSlice) {
    yield all.slice(start, start + itemsPerSlice);
    await setImmediate();
  }
}

const longestTurnMs = 4;
let lastTurnMs = 0;
let nextTurn: Promise<void> | undefined;

/**
 * To be awaited before each of many small steps: their answers can arrive so fast that nothing else
 * has its turn.
 */
export async function letOthersRun(): Promise<void> {
  if (performance.now() - lastTurnMs < longestTurnMs) return;
  nextTurn ??= setImmediate().then(() => {
    lastTurnMs = performance.now();
    nextTurn = undefined;
  });
  await nextTurn;
}
