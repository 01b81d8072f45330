import type { RefObject } from "react";
import { useLayoutEffect, useState } from "react";
import { flushSync } from "react-dom";

/** How far beyond the window rows are drawn, in pixels: the browser may scroll ahead of the page. */
const margin = 250;

interface RowLayout {
  columns: number;
  height: number;
  gap: number;
}

interface RowWindow extends RowLayout {
  first: number;
  end: number;
}

/** Which rows of a grid lie near the window; nothing until its first rows could be measured. */
export function useRowWindow(
  gridRef: RefObject<HTMLElement | null>,
  enabled: boolean,
  itemCount: number,
): RowWindow | undefined {
  const [rows, setRows] = useState<RowWindow>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: a shorter list has been scrolled back
  useLayoutEffect(() => {
    const grid = gridRef.current;
    if (!enabled || !grid) return;
    let layout = measureRows(grid);

    const update = () => {
      if (!layout) return;
      const next = findRows(grid, layout);
      setRows((current) => (isSame(current, next) ? current : next));
    };
    // At once, or the frame that is about to be drawn would lack the new rows.
    const updateInThisFrame = () => flushSync(update);
    const resizes = new ResizeObserver(() => {
      layout = measureRows(grid);
      update();
    });

    update();
    resizes.observe(grid);
    window.addEventListener("scroll", updateInThisFrame, { capture: true, passive: true });
    window.addEventListener("resize", updateInThisFrame);
    return () => {
      resizes.disconnect();
      window.removeEventListener("scroll", updateInThisFrame, { capture: true });
      window.removeEventListener("resize", updateInThisFrame);
    };
  }, [gridRef, enabled, itemCount]);

  return enabled ? rows : undefined;
}

function measureRows(grid: HTMLElement): RowLayout | undefined {
  const item = [...grid.children].find((child) => !child.hasAttribute("data-absent-items"));
  // Its style knows the height also while a dialog that has just opened still grows.
  const height = item && Number.parseFloat(getComputedStyle(item).height);
  if (!height) return undefined;
  const style = getComputedStyle(grid);
  return {
    columns: style.gridTemplateColumns.split(" ").length,
    height,
    gap: Number.parseFloat(style.rowGap) || 0,
  };
}

function findRows(grid: HTMLElement, layout: RowLayout): RowWindow {
  const top = grid.getBoundingClientRect().top;
  const rowAt = (y: number) => Math.max(0, (y - top) / (layout.height + layout.gap));
  return {
    ...layout,
    first: Math.floor(rowAt(-margin)),
    end: Math.ceil(rowAt(window.innerHeight + margin)),
  };
}

function isSame(current: RowWindow | undefined, next: RowWindow): boolean {
  return (
    current !== undefined &&
    current.columns === next.columns &&
    current.height === next.height &&
    current.gap === next.gap &&
    current.first === next.first &&
    current.end === next.end
  );
}
