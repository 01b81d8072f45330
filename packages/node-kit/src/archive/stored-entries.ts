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
  const linkKeys = new Set(
    entries
      .filter((entry) => entry.isLink)
      .map((entry) => createArchiveEntryLookupKey(entry.entryPath)),
  );
  return entries.filter(
    ({ entryPath, storedPath }) =>
      !isArchiveAbsolutePath(storedPath) &&
      isSafeRelativeArchivePath(entryPath) &&
      (linkKeys.size === 0 || !leadsThrough(linkKeys, createArchiveEntryLookupKey(entryPath))),
  );
}

function leadsThrough(linkKeys: ReadonlySet<string>, key: string): boolean {
  for (let end = key.length; end > 0; end = key.lastIndexOf("/", end - 1)) {
    if (linkKeys.has(key.slice(0, end))) return true;
  }
  return false;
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
