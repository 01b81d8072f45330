type RowRange = [first: number, end: number];

/**
 * The rows in view, and those that are in use: the keyboard and open menus go on from there. A list
 * that lies below the view, or has just got shorter than the view's place, still draws the row that is
 * nearest, by which rows are measured.
 */
export function drawnRowRanges(
  view: { first: number; end: number },
  rowCount: number,
  usedRows: readonly number[],
): RowRange[] {
  const end = Math.min(Math.max(view.end, 1), rowCount);
  const first = Math.min(view.first, Math.max(0, end - 1));
  const alone = [...new Set(usedRows)]
    .filter((row) => row < rowCount && (row < first || row >= end))
    .map((row): RowRange => [row, row + 1]);
  return [...alone, [first, end] satisfies RowRange].sort(([a], [b]) => a - b);
}
