import { findScroller } from "../../ui-kit/index.ts";

/**
 * Of a grid that draws only the rows near the window: goes there, then exactly to the card, and takes
 * the focus along if another card has it. Gives what stops it.
 */
export function scrollCardIntoView(grid: Element, index: number): () => void {
  let frame = 0;
  const isAmongCards = grid.contains(document.activeElement);
  const approach = () => {
    let first = 0;
    for (const child of grid.children) {
      const absentCount = Number(child.getAttribute("data-absent-items"));
      const count = absentCount || 1;
      if (index < first + count) {
        if (absentCount === 0) {
          child.scrollIntoView({ block: "nearest" });
          if (isAmongCards) (child as HTMLElement).focus({ preventScroll: true });
          return;
        }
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
