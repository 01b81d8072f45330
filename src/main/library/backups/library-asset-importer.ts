/*
 * Moves ROMs, artwork and screenshots out of an extracted backup into the managed library without
 * overwriting a file there. ROMs and screenshots go through the games' resolutions, which say
 * under which id a game lives in the library; artwork is placed by its file name alone. Where a
 * name is taken, the content decides whether a file is skipped or put beside the other. Games
 * whose ROMs the backup lacks leave only their hash behind, for a later time.
 */
import { existsSync } from "node:fs";
import path from "node:path";
import { isDiscDescriptorFilePath } from "../disc-images/descriptor-references.ts";
import { findManagedFile } from "../find-file.ts";
import { groupBy } from "../group-by.ts";
import type { DesktopManagedRomContentHasher } from "../managed/content-hasher.ts";
import { isGameNote } from "../managed/game-notes.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { isSafePathSegment, sanitizeManagedFileName } from "../managed/path-segments.ts";
import { resolveRelativeGameContentPath } from "./archive-paths.ts";
import type { BackupFileRecord } from "./backup-manifest.ts";
import { type ExtractedBackup, forEachGame, type GameFile } from "./extracted-backup.ts";
import { hasContentOf, moveIntoPlace } from "./place-file.ts";
import type { BackupTargetGameResolution } from "./target-games.ts";

/** Brings back games, covers and screenshots. What the library has stays. */
export class DesktopBackupLibraryAssetImporter {
  constructor(
    private readonly pathResolver: DesktopManagedLibraryPathResolver,
    private readonly hasher: DesktopManagedRomContentHasher,
  ) {}

  /** Gives the number of games that are new. */
  async importRomFiles(backup: ExtractedBackup): Promise<number> {
    let count = 0;
    // One item per resolution, so two games of the backup that lead to the same target are still
    // imported one after the other.
    const groupFiles = (files: readonly GameFile[]) =>
      Array.from(
        groupBy(files, ({ resolution }) => resolution),
        ([resolution, gameFiles]) => ({ files: gameFiles.map(({ file }) => file), resolution }),
      );
    await forEachGame(backup.listFiles("rom"), groupFiles, async ({ files, resolution }) => {
      const isImported = await this.importGame(resolution, files, backup);
      // A game the library had already may get lost files back, but isn't new.
      if (isImported && !resolution.existingIdenticalGameId) count += 1;
    });
    return count;
  }

  /**
   * A game that the backup only knows takes its id when it is added later, and so finds its saves:
   * the library gives a content that it has lost its former id.
   */
  async rememberMissingGames({ manifest, resolutions }: ExtractedBackup): Promise<void> {
    const { romsDirectoryPath } = this.pathResolver.getPaths();
    // Games whose ROM files come with this backup; they need no remembering.
    const restoredIds = new Set(
      manifest.files.filter(({ role }) => role === "rom").map(({ gameId }) => gameId),
    );
    for (const { backupGame, existingIdenticalGameId, targetGameId } of resolutions) {
      const { contentHashSha1: hash, fileName, id } = backupGame;
      // A sheet says little about the content.
      if (!hash || isDiscDescriptorFilePath(fileName)) continue;
      if (existingIdenticalGameId || restoredIds.has(id)) continue;
      // For a file inside an archive only the inner name counts: `pack.zip::game.gba` gives
      // `game.gba`.
      const name = sanitizeManagedFileName(fileName.split("::").at(-1) ?? "");
      const filePath = path.join(romsDirectoryPath, targetGameId, name);
      // No file lies at this path, hence the zeros for its times and size; the entry just ties the
      // hash to the folder of the target id.
      await this.hasher.remember(filePath, { ctimeMs: 0, mtimeMs: 0, size: 0 }, { hash });
    }
    // Written once after the loop, not for each game.
    await this.hasher.save();
  }

  async importArtworkFiles(backup: ExtractedBackup): Promise<void> {
    const { artworkDirectoryPath } = this.pathResolver.getPaths();
    for (const file of backup.manifest.files.filter(({ role }) => role === "artwork")) {
      const fileName = file.path.split("/").at(-1);
      if (!isSafePathSegment(fileName)) continue;
      const destinationPath = path.join(artworkDirectoryPath, fileName);
      // The name alone decides here: a cover that is there stays, whatever its content.
      if (findManagedFile(destinationPath)) continue;
      await moveIntoPlace(backup.resolvePath(file), destinationPath);
    }
  }

  async importScreenshotFiles(backup: ExtractedBackup): Promise<number> {
    const { screenshotsDirectoryPath } = this.pathResolver.getPaths();
    let count = 0;
    const files = backup.listFiles("screenshot");
    // Each file is an item of its own. Those of one game still come in turn, so `addFile` sees
    // what the one before has placed.
    await forEachGame(files, Array.from<GameFile>, async ({ file, resolution }) => {
      const { backupGame, targetGameId } = resolution;
      const relativePath = resolveRelativeGameContentPath(file.path, "screenshots", backupGame.id);
      const filePath = path.join(screenshotsDirectoryPath, targetGameId, relativePath);
      if (await addFile(backup, file, filePath)) count += 1;
    });
    return count;
  }

  /**
   * Tells whether anything was added. An identical game in the library is only completed, while a
   * different one in the same folder gets the backup's files beside its own.
   */
  private async importGame(
    { backupGame, existingIdenticalGameId, targetGameId }: BackupTargetGameResolution,
    files: readonly BackupFileRecord[],
    backup: ExtractedBackup,
  ): Promise<boolean> {
    const folderPath = path.join(this.pathResolver.getPaths().romsDirectoryPath, targetGameId);
    const fileByRelativePath = new Map(
      files.map((file) => [resolveRelativeGameContentPath(file.path, "roms", backupGame.id), file]),
    );
    // With no folder there yet, the game is put together elsewhere and appears as a whole, never
    // with half its discs.
    if (!existsSync(folderPath)) {
      await backup.moveFolder(fileByRelativePath, folderPath);
      return true;
    }
    let isImported = false;
    for (const [relativePath, file] of fileByRelativePath) {
      const filePath = path.join(folderPath, relativePath);
      // The same game only gets back what it has lost.
      const isKept = isGameNote(relativePath) || findManagedFile(filePath) !== undefined;
      // Without this, a note or ROM that has changed since the backup would get an `-imported-`
      // copy in a game that is complete.
      if (existingIdenticalGameId && isKept) continue;
      if (await addFile(backup, file, filePath)) isImported = true;
    }
    return isImported;
  }
}

/** False when the library has the file already. Another one of that name stays beside it. */
async function addFile(
  backup: ExtractedBackup,
  file: BackupFileRecord,
  wantedPath: string,
): Promise<boolean> {
  const { dir, ext, name } = path.parse(wantedPath);
  // The same name again for the same content: further imports add nothing.
  const otherPath = path.join(dir, `${name}-imported-${file.sha256.slice(0, 8)}${ext}`);
  // The wanted name comes first. If it is free, the file goes there; if it holds the same content,
  // nothing is done; only other content leads on to the second name, where the same test applies.
  for (const filePath of [wantedPath, otherPath]) {
    if (!findManagedFile(filePath)) {
      await moveIntoPlace(backup.resolvePath(file), filePath);
      return true;
    }
    if (await hasContentOf(filePath, file)) return false;
  }
  return false;
}
