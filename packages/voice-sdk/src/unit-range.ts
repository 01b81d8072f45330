/** A level, threshold or volume; what is no number counts as none. */
export function toUnitRange(value: number): number {
  return Number.isNaN(value) ? 0 : Math.min(Math.max(value, 0), 1);
}
