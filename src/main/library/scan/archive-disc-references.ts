/*
 * Walks from one descriptor entry of an archive to the entries it names, and on to those that they
 * name in turn. A reference carries two paths: where the entry lies in the archive and where it
 * goes below the destination folder. One set of visited keys serves the whole walk, and a last
 * pass leaves one reference for each entry.
 */
import path from "node:path";
import {
  createArchiveEntryLookupKey,
  resolveArchiveReferenceDestinationPath,
  resolveArchiveReferenceEntryPath,
} from "../archive/archive-entry-paths.ts";
import type { ArchiveReader } from "../archive/archive-reader.ts";
import {
  isDiscDescriptorFilePath,
  parseDescriptorReferencePaths,
} from "../disc-images/descriptor-references.ts";
import type { ArchiveCompanionReference } from "../managed/source-game.ts";

/** The entries that a descriptor entry needs; a playlist brings those of its discs along. */
export async function collectArchiveDiscCompanionEntryReferences(
  descriptorEntryPath: string,
  reader: ArchiveReader,
  destinationDirectoryPath = ".",
): Promise<ArchiveCompanionReference[]> {
  const visitedKeys = new Set<string>();

  const collect = async (
    ownerEntryPath: string,
    ownerDirectoryPath: string,
  ): Promise<ArchiveCompanionReference[]> => {
    const ownerKey = createArchiveEntryLookupKey(ownerEntryPath);
    if (!isDiscDescriptorFilePath(ownerEntryPath) || visitedKeys.has(ownerKey)) return [];
    // Marked before the entry is read, so a playlist that names itself, or two that name each
    // other, end the recursion with an empty list.
    visitedKeys.add(ownerKey);

    const text = (await reader.readEntryText(ownerEntryPath)) ?? "";
    const own = parseDescriptorReferencePaths(ownerEntryPath, text).flatMap((written) => {
      const entryPath = resolveArchiveReferenceEntryPath(ownerEntryPath, written);
      const relativePath = resolveArchiveReferenceDestinationPath(ownerDirectoryPath, written);
      return entryPath && relativePath ? [{ entryPath, relativePath }] : [];
    });
    const nested: ArchiveCompanionReference[] = [];
    for (const { entryPath, relativePath } of own) {
      nested.push(...(await collect(entryPath, path.posix.dirname(relativePath))));
    }
    return [...own, ...nested];
  };

  const references = await collect(descriptorEntryPath, destinationDirectoryPath);
  // A Map keeps the position of a key's first reference but the value of its last: an entry named
  // twice comes out once, with the relative path met last.
  return [
    ...new Map(
      references.map((reference) => [createArchiveEntryLookupKey(reference.entryPath), reference]),
    ).values(),
  ];
}
