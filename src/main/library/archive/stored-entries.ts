import {
  createArchiveEntryLookupKey,
  isArchiveAbsolutePath,
  isSafeRelativeArchivePath,
} from "./archive-entry-paths.ts";
import type { ArchiveEntryDescriptor } from "./archive-reader.ts";

export interface StoredArchiveEntry extends ArchiveEntryDescriptor {
  /** The path exactly as the archive stores it. */
  storedPath: string;
  isLink?: boolean;
}

/**
 * What the rest of the library may see: no path that leads out of the archive, no link, and nothing
 * that an archive stores under or below the name of a link.
 */
export function selectSafeEntries<Entry extends StoredArchiveEntry>(
  entries: readonly Entry[],
): Entry[] {
  const linkKeys = entries
    .filter((entry) => entry.isLink)
    .map((entry) => createArchiveEntryLookupKey(entry.entryPath));
  return entries.filter((entry) => {
    const key = createArchiveEntryLookupKey(entry.entryPath);
    return (
      !isArchiveAbsolutePath(entry.storedPath) &&
      isSafeRelativeArchivePath(entry.storedPath) &&
      !linkKeys.some((linkKey) => key === linkKey || key.startsWith(`${linkKey}/`))
    );
  });
}

/** The files among the entries; of several with one key the last one counts. */
export function createEntryTable<Entry extends StoredArchiveEntry>(
  entries: readonly Entry[],
): Map<string, Entry> {
  return new Map(
    entries
      .filter((entry) => !entry.isDirectory)
      .map((entry) => [createArchiveEntryLookupKey(entry.entryPath), entry]),
  );
}
