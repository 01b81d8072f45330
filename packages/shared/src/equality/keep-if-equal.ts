/** The object that is known, unless the next one says something else. */
export function keepIfEqual<Part>(known: Part | undefined, next: Part): Part {
  return known !== undefined && isEqual(known, next) ? known : next;
}

/** The next list, made of the known one's objects wherever they are equal, also when they have moved. */
export function keepEqualItems<List extends readonly object[]>(
  known: List | undefined,
  next: List,
  key: keyof List[number],
): List {
  if (!known || next === known) return next;
  const knownItems = new Map(known.map((item: List[number]) => [item[key], item]));
  const kept = next.map((item: List[number]) => keepIfEqual(knownItems.get(item[key]), item));
  return keepIfEqual(known, kept as readonly object[] as List);
}

function isEqual(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (!isRecord(one) || !isRecord(other)) return false;
  const keys = Object.keys(one);
  return (
    keys.length === Object.keys(other).length &&
    keys.every((key) => key in other && isEqual(one[key], other[key]))
  );
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null;
}
