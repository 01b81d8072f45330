/** Of a grid that draws only the rows near the window: goes there, then exactly to the card. Gives what stops it. */
export function scrollCardIntoView(grid: Element, index: number): () => void {
  let frame = 0;
  const approach = () => {
    let first = 0;
    for (const child of grid.children) {
      const absentCount = Number(child.getAttribute("data-absent-items"));
      const count = absentCount || 1;
      if (index < first + count) {
        if (absentCount === 0) return child.scrollIntoView({ block: "nearest" });
        scrollToPart(grid, child, (index - first + 0.5) / count);
        break;
      }
      first += count;
    }
    frame = requestAnimationFrame(approach);
  };
  approach();
  return () => cancelAnimationFrame(frame);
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
