import { isValidElement, type ReactNode } from "react";

const holdsUse = ":focus-within, [aria-expanded='true'], :has([aria-expanded='true'])";

/** The keys of those with the focus or an open menu; `drawn` are the grid's children. */
export function findUsedItems(grid: HTMLElement | null, drawn: readonly ReactNode[]): string[] {
  if (!grid?.matches(holdsUse)) return [];
  return drawn.flatMap((item, index) =>
    isValidElement(item) && item.key !== null && grid.children[index]?.matches(holdsUse)
      ? item.key
      : [],
  );
}
