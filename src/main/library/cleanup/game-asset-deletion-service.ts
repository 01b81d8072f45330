/*
 * Deletes what the library keeps for one game: its folder under each of six roots, named after its
 * id, and its pictures in the shared artwork folder, found by the start of their names. All of it
 * runs side by side, and one failed deletion makes the call fail while the others go on.
 */
import type { Dirent } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import path from "node:path";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { sanitizePathSegment } from "../managed/path-segments.ts";

/** Clips, kept save states and battery saves stay, and are there again when the game comes back. */
export class DesktopLibraryGameAssetDeletionService {
  constructor(private readonly pathResolver: DesktopManagedLibraryPathResolver) {}

  async deleteGameAssets({ libraryGameId }: { libraryGameId: string }): Promise<void> {
    await Promise.all([
      ...this.resolveGameDirectoryPaths(libraryGameId).map((directoryPath) =>
        rm(directoryPath, { recursive: true, force: true, maxRetries: 3 }),
      ),
      this.deleteArtworkAssetsForGame(libraryGameId),
    ]);
  }

  async deleteArtworkAssetsForGame(libraryGameId: string): Promise<void> {
    const { artworkDirectoryPath } = this.pathResolver.getPaths();
    // The dash belongs to the prefix: without it, deleting the game sea1 would take
    // sea12-cover.png along.
    const prefix = `${sanitizePathSegment(libraryGameId || "game")}-`;
    // If the artwork folder can't be listed, the game counts as having no pictures, and the call
    // doesn't fail.
    const entries: Dirent[] = await readdir(artworkDirectoryPath, { withFileTypes: true }).catch(
      () => [],
    );
    await Promise.all(
      entries
        .filter((entry) => entry.isFile() && entry.name.startsWith(prefix))
        .map((entry) => rm(path.join(artworkDirectoryPath, entry.name), { force: true })),
    );
  }

  private resolveGameDirectoryPaths(libraryGameId: string): string[] {
    const folderName = sanitizePathSegment(libraryGameId);
    const paths = this.pathResolver.getPaths();
    return [
      paths.romsDirectoryPath,
      paths.cheatsDirectoryPath,
      paths.configsDirectoryPath,
      paths.preferencesDirectoryPath,
      paths.saveStatesDirectoryPath,
      paths.screenshotsDirectoryPath,
    ].map((directoryPath) => path.join(directoryPath, folderName));
  }
}
