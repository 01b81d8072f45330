import path from "node:path";
import { resolveRomSourceHostFilePath } from "@retrovane/shared/library";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { sanitizePathSegment } from "../managed/path-segments.ts";
import type { GameToBackUp } from "./deleted-games.ts";

/** Where a game's own files lie, by their kind. */
export function findGameFolders(
  pathResolver: DesktopManagedLibraryPathResolver,
  { id, source }: GameToBackUp,
) {
  const paths = pathResolver.getPaths();
  const name = sanitizePathSegment(id);
  const romPath = path.relative(paths.romsDirectoryPath, resolveRomSourceHostFilePath(source));
  const [romFolderName = ""] = romPath.split(path.sep);
  // Folders that were placed by hand have other names than their game's id.
  const isOwnName = romFolderName.toLowerCase() === id;
  return {
    roms: path.join(paths.romsDirectoryPath, isOwnName ? romFolderName : id),
    saveStateLibrary: path.join(paths.saveStateLibraryDirectoryPath, name),
    saveStates: path.join(paths.saveStatesDirectoryPath, name),
    screenshots: path.join(paths.screenshotsDirectoryPath, name),
  };
}
