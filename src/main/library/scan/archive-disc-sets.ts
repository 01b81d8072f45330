import path from "node:path";
import { normalizeArchiveEntryPath } from "../archive/archive-entry-paths.ts";
import type { ArchiveReader } from "../archive/archive-reader.ts";
import { parseDiscSetTitleFromPathLike } from "../disc-images/disc-set-title.ts";
import type { ArchiveCompanionReference } from "../managed/source-game.ts";
import { collectArchiveDiscCompanionEntryReferences } from "./archive-disc-references.ts";

/** Sheets of one archive whose names make them the discs of one game. */
export interface ArchiveDiscSet {
  displayTitle: string;
  /** In disc order. */
  sheetPaths: string[];
  sourceKey: string;
}

export function findArchiveDiscSets(
  archivePath: string,
  sheetPaths: readonly string[],
): ArchiveDiscSet[] {
  const groups = new Map<
    string,
    { discNumber: number; displayTitle: string; sheetPath: string }[]
  >();
  for (const sheetPath of sheetPaths) {
    const title = parseDiscSetTitleFromPathLike(sheetPath);
    if (!title) continue;
    const discs = groups.get(title.groupKey) ?? [];
    groups.set(title.groupKey, [...discs, { ...title, sheetPath }]);
  }
  return [...groups]
    .filter(([, discs]) => discs.length > 1)
    .map(([groupKey, discs]) => {
      const ordered = discs
        .toSorted((a, b) => a.discNumber - b.discNumber || a.sheetPath.localeCompare(b.sheetPath))
        .map((disc) => disc.sheetPath);
      const key = ordered.map(normalizeArchiveEntryPath).join("|");
      return {
        displayTitle: discs[0]?.displayTitle ?? "",
        sheetPaths: ordered,
        sourceKey: `${archivePath}#disc-set:${groupKey}:${key}`,
      };
    });
}

/** Every sheet with its tracks, laid out beside the playlist as in the archive. */
export async function collectArchiveDiscSetReferences(
  { sheetPaths }: ArchiveDiscSet,
  reader: ArchiveReader,
): Promise<ArchiveCompanionReference[]> {
  const references: ArchiveCompanionReference[] = [];
  for (const entryPath of sheetPaths) {
    const relativePath = normalizeArchiveEntryPath(entryPath);
    const folder = path.posix.dirname(relativePath);
    references.push(
      { entryPath, relativePath },
      ...(await collectArchiveDiscCompanionEntryReferences(entryPath, reader, folder)),
    );
  }
  return references;
}
