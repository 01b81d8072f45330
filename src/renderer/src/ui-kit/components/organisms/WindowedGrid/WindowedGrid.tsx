import type { ComponentPropsWithoutRef, ReactNode } from "react";
import { Children, useMemo, useRef } from "react";
import { classNames } from "../../../utils/class-names.ts";
import { drawnRowRanges } from "./row-ranges.ts";
import { useRowWindow } from "./useRowWindow.ts";
import styles from "./WindowedGrid.module.css";

/** Up to this many children are simply all drawn. */
const smallList = 40;

/** A CSS grid that draws only the rows near the window. Its rows are taken to be equally high. */
export function WindowedGrid({ className, children, ...rest }: ComponentPropsWithoutRef<"div">) {
  const gridRef = useRef<HTMLDivElement>(null);
  const items = useMemo(() => Children.toArray(children), [children]);
  const windowed = items.length > smallList;
  const rows = useRowWindow(gridRef, windowed, items.length);

  const drawn: ReactNode[] = [];
  if (!windowed) {
    drawn.push(...items);
  } else if (!rows) {
    drawn.push(items[0]); // rows are measured by it
  } else {
    const rowCount = Math.ceil(items.length / rows.columns);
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
      drawn.push(...items.slice(first * rows.columns, end * rows.columns));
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
