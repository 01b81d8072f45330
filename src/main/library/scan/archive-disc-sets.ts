/*
 * Groups the sheets of one archive into sets of discs by the titles parsed from their paths, and
 * lists the files that such a set brings along. Finding works on path strings alone; only the
 * listing reads the sheets, through the place it is given, and it keeps the disc order.
 */
import path from "node:path";
import { normalizeArchiveEntryPath } from "@retrovane/node-kit/archive/archive-entry-paths";
import type { ArchivePlace } from "../disc-images/archive-place.ts";
import { type DiscCompanionFileReference, readDiscImage } from "../disc-images/disc-image.ts";
import {
  createFormerDiscSetGroupKey,
  type ParsedDiscSetTitle,
  parseDiscSetTitleFromPathLike,
} from "../disc-sets/disc-set-title.ts";

/** Sheets of one archive whose names make them the discs of one game. */
export interface ArchiveDiscSet {
  displayTitle: string;
  /** In disc order. */
  sheetPaths: string[];
  sourceKey: string;
}

/** As earlier versions found them: the keys lead to the games that they made. */
export function findArchiveDiscSets(
  archivePath: string,
  sheetPaths: readonly string[],
): ArchiveDiscSet[] {
  const groups = new Map<string, (ParsedDiscSetTitle & { sheetPath: string })[]>();
  for (const sheetPath of sheetPaths) {
    const title = parseDiscSetTitleFromPathLike(sheetPath);
    if (!title) continue;
    const groupKey = createFormerDiscSetGroupKey(title.displayTitle);
    groups.set(groupKey, [...(groups.get(groupKey) ?? []), { ...title, sheetPath }]);
  }
  // A group needs two sheets or more, and all must share the parsed groupKey besides the former
  // key that brought them together; one that differs drops the whole group.
  return [...groups]
    .filter(
      ([, discs]) => discs.length > 1 && new Set(discs.map((disc) => disc.groupKey)).size === 1,
    )
    .map(([groupKey, discs]) => {
      // Discs 2 and 1 become 1 and 2; equal numbers fall back to the path, so the order of the
      // archive's listing doesn't decide.
      const ordered = discs
        .toSorted((a, b) => a.discNumber - b.discNumber || a.sheetPath.localeCompare(b.sheetPath))
        .map((disc) => disc.sheetPath);
      // The paths go into the source key in disc order, so a renamed sheet or a moved archive
      // gives another key.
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
  place: ArchivePlace,
): Promise<DiscCompanionFileReference[]> {
  const references: DiscCompanionFileReference[] = [];
  for (const sourceFilePath of sheetPaths) {
    const relativePath = normalizeArchiveEntryPath(sourceFilePath);
    const folder = path.posix.dirname(relativePath);
    const { companions, text } = await readDiscImage(sourceFilePath, place, folder);
    references.push({ relativePath, sourceFilePath, state: "as named", text }, ...companions);
  }
  return references;
}
