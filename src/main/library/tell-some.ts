const mostTold = 5;

/** Says it of the first few, and how many more there are. */
export function tellSome(
  items: readonly string[],
  tell: (some: readonly string[]) => string,
): string {
  const told = tell(items.slice(0, mostTold));
  const untoldCount = items.length - mostTold;
  return untoldCount > 0 ? `${told} And ${untoldCount} more.` : told;
}
