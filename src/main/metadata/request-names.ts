import type { LibraryGame } from "@retrovane/shared/library";
import {
  formatLibraryGameTitle,
  isSerialLikeDiscImageFileName,
} from "../library/rom-metadata/game-title.ts";

/** The names by which the metadata service may know a game. */
export function resolveLibraryGameMetadataRequestNames({
  fileName,
  title,
}: Pick<LibraryGame, "fileName" | "title">): { fileName: string; rawDisplayName: string } {
  const source = resolveSourceName(fileName);
  const cleanName = formatLibraryGameTitle(source.name).trim();
  const cleanTitle = formatLibraryGameTitle(title).trim();
  const isTitleUseless =
    source.isArchiveName || cleanTitle === "" || isSerialLikeDiscImageFileName(cleanTitle);
  return {
    fileName: cleanName || source.name,
    rawDisplayName: (isTitleUseless ? cleanName : cleanTitle) || title,
  };
}

/** Games from archives are called "archive::entry"; a mere serial tells less than the archive. */
function resolveSourceName(fileName: string): { isArchiveName: boolean; name: string } {
  const [archiveName = "", ...rest] = fileName.split("::");
  const entryName = rest.join("::").trim();
  if (!archiveName.trim() || !entryName) return { isArchiveName: false, name: fileName };
  return isSerialLikeDiscImageFileName(entryName)
    ? { isArchiveName: true, name: archiveName.trim() }
    : { isArchiveName: false, name: entryName };
}
