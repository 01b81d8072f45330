/** The next option that can be chosen, going round at the ends; none when all are disabled. */
export function nextEnabledIndex(
  options: readonly { disabled?: boolean }[],
  from: number,
  delta: 1 | -1,
): number | undefined {
  const count = options.length;
  for (let step = 1; step <= count; step++) {
    const index = (from + delta * step + count * step) % count;
    if (!options[index]?.disabled) return index;
  }
  return undefined;
}
