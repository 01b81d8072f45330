import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { Children, useMemo, useRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { drawnRowRanges } from "./row-ranges.ts";
import { useRowWindow } from "./useRowWindow.ts";
import styles from "./WindowedGrid.module.css";

/** Up to this many children are simply all drawn. */
const smallList = 40;

export interface WindowedGridProps extends ComponentPropsWithoutRef<"div"> {
  /** In place of children, for thousands: only those that are drawn are made. */
  lazyItems?: { count: number; make: (index: number) => ReactNode };
}

/** A CSS grid that draws only the rows near the window. Its rows are taken to be equally high. */
export function WindowedGrid({ className, children, lazyItems, ...rest }: WindowedGridProps) {
  const gridRef = useRef<HTMLDivElement>(null);
  const items = useMemo(() => Children.toArray(children), [children]);
  const { count, make } = lazyItems ?? { count: items.length, make: (index) => items[index] };
  const makeItems = (first: number, end: number) =>
    Array.from({ length: Math.min(end, count) - first }, (_, index) => make(first + index));
  const windowed = count > smallList;
  const rows = useRowWindow(gridRef, windowed, count);

  const drawn: ReactNode[] = [];
  if (!windowed) {
    drawn.push(...makeItems(0, count));
  } else if (!rows) {
    drawn.push(make(0)); // rows are measured by it
  } else {
    const rowCount = Math.ceil(count / rows.columns);
    let nextRow = 0;
    const skipTo = (row: number) => {
      if (row <= nextRow) return;
      const height = (row - nextRow) * (rows.height + rows.gap) - rows.gap;
      drawn.push(
        <div
          key={`rows-${nextRow}`}
          data-absent-items={(row - nextRow) * rows.columns}
          className={styles.absentRows}
          style={{ height }}
        />,
      );
    };
    const usedRows = rows.usedItems.map((item) => Math.floor(item / rows.columns));
    for (const [first, end] of drawnRowRanges(rows, rowCount, usedRows)) {
      skipTo(first);
      drawn.push(...makeItems(first * rows.columns, end * rows.columns));
      nextRow = end;
    }
    skipTo(rowCount);
  }

  return (
    <div ref={gridRef} className={classNames(styles.grid, className)} {...rest}>
      {drawn}
    </div>
  );
}
