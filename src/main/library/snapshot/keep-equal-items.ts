import { sliceForOthers } from "@retrovane/node-kit/slices";
import { keepIfEqual } from "@retrovane/shared/equality";

/** The next list, made of the last one's objects wherever they are equal: those aren't sent again. */
export async function keepEqualItems<Item>(
  last: Item[] | undefined,
  next: Item[],
  key: keyof Item,
): Promise<Item[]> {
  if (!last) return next;
  const lastItems = new Map(last.map((item) => [item[key], item]));
  const kept: Item[] = [];
  for await (const items of sliceForOthers(next)) {
    for (const item of items) kept.push(keepIfEqual(lastItems.get(item[key]), item));
  }
  return keepIfEqual(last, kept);
}
