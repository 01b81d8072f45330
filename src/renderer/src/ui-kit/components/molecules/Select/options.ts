import type { ReactNode } from "react";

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

export function readTextLength(label: ReactNode): number {
  if (typeof label === "string" || typeof label === "number") return String(label).length;
  if (Array.isArray(label)) return label.reduce((sum, part) => sum + readTextLength(part), 0);
  return 0;
}
