type RowRange = [first: number, end: number];

/**
 * The rows in view, and the one with the focus: the keyboard goes on from there. A list that has
 * just got shorter than the view's place still draws its last row, by which rows are measured.
 */
export function drawnRowRanges(
  view: { first: number; end: number },
  rowCount: number,
  focusedRow: number | undefined,
): RowRange[] {
  const end = Math.min(view.end, rowCount);
  const first = Math.min(view.first, Math.max(0, end - 1));
  if (focusedRow === undefined || focusedRow >= rowCount) return [[first, end]];
  if (focusedRow < first)
    return [
      [focusedRow, focusedRow + 1],
      [first, end],
    ];
  if (focusedRow >= end)
    return [
      [first, end],
      [focusedRow, focusedRow + 1],
    ];
  return [[first, end]];
}
