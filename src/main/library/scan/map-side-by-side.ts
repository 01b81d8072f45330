import { letOthersRun } from "@retrovane/node-kit/slices";

/**
 * Like `map`, with some of the work going on at the same time. Results keep the items' order. After a
 * failure no more items have their turn, and it ends once nothing goes on any more.
 */
export async function mapSideBySide<Item, Result>(
  items: readonly Item[],
  limit: number,
  work: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  const failures: unknown[] = [];
  const pending = items.entries();
  const takeTurns = async () => {
    for (const [index, item] of pending) {
      await letOthersRun();
      if (failures.length > 0) return;
      try {
        results[index] = await work(item);
      } catch (error) {
        failures.push(error);
      }
    }
  };
  await Promise.all(Array.from({ length: limit }, takeTurns));
  if (failures.length > 0) throw failures[0];
  return results;
}
