import { letOthersRun } from "@retrovane/node-kit/slices";

/** Like `map`, with some of the work going on at the same time. Results keep the items' order. */
export async function mapSideBySide<Item, Result>(
  items: readonly Item[],
  limit: number,
  work: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  const pending = items.entries();
  const takeTurns = async () => {
    for (const [index, item] of pending) {
      await letOthersRun();
      results[index] = await work(item);
    }
  };
  await Promise.all(Array.from({ length: limit }, takeTurns));
  return results;
}
