import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { Children, isValidElement, useLayoutEffect, useMemo, useRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { drawnRowRanges } from "./row-ranges.ts";
import { findUsedItems } from "./used-items.ts";
import { useRowWindow } from "./useRowWindow.ts";
import styles from "./WindowedGrid.module.css";

/** Up to this many children are simply all drawn. */
const smallList = 40;

export interface WindowedGridProps extends ComponentPropsWithoutRef<"div"> {
  /** In place of children, for thousands: only those that are drawn are made. */
  lazyItems?: LazyItems;
}

interface LazyItems {
  count: number;
  make: (index: number) => ReactNode;
  /** The place of the item with this key, or -1. */
  find: (key: string) => number;
}

/** A CSS grid that draws only the rows near the window. Its rows are taken to be equally high. */
export function WindowedGrid({ className, children, lazyItems, ...rest }: WindowedGridProps) {
  const gridRef = useRef<HTMLDivElement>(null);
  const items = useMemo(() => Children.toArray(children), [children]);
  const { count, make, find }: LazyItems = lazyItems ?? {
    count: items.length,
    make: (index) => items[index],
    find: (key) => items.findIndex((item) => isValidElement(item) && item.key === key),
  };
  const makeItems = (first: number, end: number) =>
    Array.from({ length: Math.min(end, count) - first }, (_, index) => make(first + index));
  const windowed = count > smallList;
  const rows = useRowWindow(gridRef, windowed, count);

  const drawn: ReactNode[] = [];
  const drawnBefore = useRef(drawn);
  useLayoutEffect(() => {
    drawnBefore.current = drawn;
  });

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
    // Asked only now: in a changed list they may have moved far away.
    const usedRows = findUsedItems(gridRef.current, drawnBefore.current)
      .map(find)
      .filter((index) => index >= 0)
      .map((index) => Math.floor(index / rows.columns));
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
