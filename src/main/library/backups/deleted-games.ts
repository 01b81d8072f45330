/*
 * Finds games that have left the library but still have folders with states or saves, and
 * describes them so that a backup can include them. Folder names are all that is known of them, so
 * the other members get fixed values.
 */
import path from "node:path";
import type { LibraryGame } from "@retrovane/shared/library";
import { listFoldersOfSaves } from "../managed/game-saves.ts";
import { isManagedLibraryGameId } from "../managed/managed-library-game-id.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { sanitizePathSegment } from "../managed/path-segments.ts";
import { listNames } from "./library-folder-files.ts";

/** What a backup says of a game. */
export interface GameToBackUp
  extends Pick<LibraryGame, "coverAssetUrl" | "fileName" | "id" | "source" | "title"> {
  isDeleted?: true;
  systemId: string;
}

/** Their states and saves are kept, and are there again when they come back. */
export async function findDeletedGames(
  pathResolver: DesktopManagedLibraryPathResolver,
  libraryGames: readonly LibraryGame[],
): Promise<GameToBackUp[]> {
  const paths = pathResolver.getPaths();
  const folderPaths = await listFoldersOfSaves(paths, listNames);
  const names = (await Promise.all(folderPaths.map(listNames))).flat();
  // Folders bear the sanitized id, so the library's ids are put in that form before comparing.
  const libraryNames = new Set(libraryGames.map(({ id }) => sanitizePathSegment(id)));
  const ids = names.filter((name) => isManagedLibraryGameId(name) && !libraryNames.has(name));
  // An id can turn up in several folders; the set keeps one, and sorting makes the order
  // independent of the file system.
  return [...new Set(ids)].sort().map((id) => ({
    coverAssetUrl: null,
    fileName: "",
    id,
    isDeleted: true,
    source: { kind: "file", filePath: path.join(paths.romsDirectoryPath, id) },
    systemId: "",
    title: "Unknown game",
  }));
}
