import type { ManagedBiosFileRecord } from "@retrovane/shared/bios";

export function sortNewestFirst(
  records: readonly ManagedBiosFileRecord[],
): ManagedBiosFileRecord[] {
  return [...records].sort((a, b) => compareText(b.importedAt, a.importedAt));
}

/**
 * The file that a launch uses. What the user chose counts even when it can't be used: the user then
 * hears of it.
 */
export function selectActiveDesktopBiosRecord(
  records: readonly ManagedBiosFileRecord[],
  activeRecordId: string | undefined,
): ManagedBiosFileRecord | null {
  const chosen = records.find(({ id }) => id === activeRecordId);
  if (chosen) return chosen;
  const newestFirst = sortNewestFirst(records);
  const usable = newestFirst.find(({ validationStatus }) => validationStatus !== "invalid");
  return usable ?? newestFirst[0] ?? null;
}

function compareText(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}
