/** Of a grid that draws only the rows near the window. */
export function scrollCardIntoView(grid: Element, index: number): void {
  let first = 0;
  for (const child of grid.children) {
    const count = Number(child.getAttribute("data-absent-items") ?? 1);
    if (index < first + count) {
      if (count === 1) child.scrollIntoView({ block: "nearest" });
      else scrollToPart(grid, child, (index - first + 0.5) / count);
      return;
    }
    first += count;
  }
}

function scrollToPart(grid: Element, rows: Element, part: number): void {
  const scroller = findScroller(grid);
  if (!scroller) return;
  const { height, top } = rows.getBoundingClientRect();
  const view = scroller.getBoundingClientRect();
  scroller.scrollTop += top + part * height - (view.top + view.height / 2);
}

function findScroller(element: Element): HTMLElement | null {
  const parent = element.parentElement;
  if (!parent || /auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent;
  return findScroller(parent);
}
