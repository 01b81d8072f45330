/*
 * Finds the files and records of one game and appends them to the caller's list, each with the
 * path and role it gets in the archive. ROMs, screenshots and covers are listed where they lie,
 * while cheats, states and game saves are first copied through `StillCopies`, so those copies must
 * outlast the packing. Launch preferences, metadata and play metrics have no file of their own
 * here and are written as JSON from memory. Paths contain the game's id, except for covers, which
 * games may share.
 */
import path from "node:path";
import { normalizeFileExtension } from "@retrovane/node-kit/file-extension";
import type {
  LibraryGameLaunchPreferences,
  LibraryGameMetadataPayload,
  LibraryGamePlayMetrics,
} from "@retrovane/shared/library";
import { findFile } from "../find-file.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { createDesktopArtworkAssetUrl } from "../media/media-urls.ts";
import { toBackupArchivePath } from "./archive-paths.ts";
import type { BackupFileSource } from "./backup-archive-codec.ts";
import type { BackupFileRole } from "./backup-manifest.ts";
import type { GameToBackUp } from "./deleted-games.ts";
import { findGameFolders } from "./game-folders.ts";
import { type FolderFile, listFolderFiles, listNames } from "./library-folder-files.ts";
import type { StillCopies } from "./still-copies.ts";

/**
 * What the URLs of covers in the library's own folder start with. `resolveManagedArtworkFileName`
 * cuts it off to get at the file name.
 */
const managedArtworkPrefix = createDesktopArtworkAssetUrl("");

/**
 * What is known of one game. A record that is absent simply leads to no file in the backup.
 */
export interface GameRecords {
  launchPreferences?: LibraryGameLaunchPreferences;
  metadata?: LibraryGameMetadataPayload;
  playMetrics?: LibraryGamePlayMetrics;
}

/** Finds what belongs to a game. Each operation adds it to `sources`, and gives the files found. */
export class DesktopBackupExportSourceCollector {
  constructor(private readonly pathResolver: DesktopManagedLibraryPathResolver) {}

  /**
   * The files are given back as well, because the plan builder sums their sizes.
   */
  collectRomSources(game: GameToBackUp, sources: BackupFileSource[]): FolderFile[] {
    const files = listFolderFiles(findGameFolders(this.pathResolver, game).roms);
    return addFolder(files, { archiveRoot: "roms", gameId: game.id, role: "rom", sources });
  }

  async collectMetadataCompanionSources(
    game: GameToBackUp,
    { launchPreferences, metadata, playMetrics }: GameRecords,
    sources: BackupFileSource[],
    copies: StillCopies,
  ): Promise<void> {
    const gameId = game.id;
    // For a game "g1", launch preferences end up as "preferences/library-games/g1.json".
    const addRecord = (value: unknown, role: BackupFileRole, ...folders: string[]) => {
      if (!value) return;
      const archivePath = toBackupArchivePath(...folders, `${gameId}.json`);
      // Has `bytes` instead of a `filePath`, so nothing is read from disk for it later.
      sources.push({ bytes: toJson(value), record: { gameId, path: archivePath, role } });
    };
    addRecord(launchPreferences, "launchPreferences", "preferences", "library-games");
    addRecord(metadata, "metadata", "metadata", "library-games");
    addRecord(playMetrics, "playMetrics", "play-metrics");
    await this.collectCheatSource(game, sources, copies);
    await this.collectArtworkSource(game, metadata, sources);
  }

  async collectCheatSource(
    { id: gameId }: GameToBackUp,
    sources: BackupFileSource[],
    copies: StillCopies,
  ): Promise<void> {
    const cheatsFilePath = this.pathResolver.resolveCheatSetsFilePath(gameId);
    // Copies the whole folder, then picks the one file by its name. Whatever else lies there stays
    // out of the backup.
    const files = await copies.copyFolder(path.dirname(cheatsFilePath));
    const file = files.find(({ relativePath }) => relativePath === path.basename(cheatsFilePath));
    if (!file) return;
    // The name in the archive is fixed and doesn't depend on what the file is called on disk.
    const archivePath = toBackupArchivePath("cheats", gameId, "cheats.json");
    sources.push({
      filePath: file.filePath,
      record: { gameId, path: archivePath, role: "cheatSet" },
    });
  }

  async collectArtworkSource(
    game: GameToBackUp,
    metadata: LibraryGameMetadataPayload | undefined,
    sources: BackupFileSource[],
  ): Promise<void> {
    // The cover in the metadata comes before the one the game has itself. One that isn't in the
    // artwork folder is passed over, so the second may still be used.
    const fileName =
      resolveManagedArtworkFileName(metadata?.coverAssetUrl) ??
      resolveManagedArtworkFileName(game.coverAssetUrl);
    if (!fileName) return;
    const filePath = path.join(this.pathResolver.getPaths().artworkDirectoryPath, fileName);
    // Only a file that is known to be absent is left out. If the search itself fails, the cover
    // stays in the plan and isn't dropped in silence.
    const isMissing = await findFile(filePath).then(
      (file) => !file,
      () => false,
    );
    if (isMissing) return;
    // Without the game's id, games with the same cover get the same path, by which the plan
    // builder recognizes the duplicate.
    const archivePath = toBackupArchivePath("artwork", fileName);
    sources.push({ filePath, record: { gameId: game.id, path: archivePath, role: "artwork" } });
  }

  collectScreenshotSources(game: GameToBackUp, sources: BackupFileSource[]): FolderFile[] {
    const files = listFolderFiles(findGameFolders(this.pathResolver, game).screenshots);
    return addFolder(files, {
      archiveRoot: "screenshots",
      gameId: game.id,
      role: "screenshot",
      sources,
    });
  }

  /**
   * Doesn't go through `addFolder`, because these records also tell core, slot and kind of file,
   * all read from the path.
   */
  async collectSaveStateSources(
    game: GameToBackUp,
    sources: BackupFileSource[],
    copies: StillCopies,
  ): Promise<FolderFile[]> {
    const gameId = game.id;
    const files = await copies.copyFolder(findGameFolders(this.pathResolver, game).saveStates);
    for (const { filePath, relativePath } of files) {
      const { coreId, fileKind, slotId } = parseSaveStateRelativePath(relativePath);
      // Keeps the path below the game's folder, so "beetle/autosave.ss" of "g1" becomes
      // "save-states/g1/beetle/autosave.ss".
      const archivePath = toBackupArchivePath("save-states", gameId, relativePath);
      const record = {
        coreId,
        gameId,
        path: archivePath,
        role: "saveState" as const,
        saveStateFileKind: fileKind,
        slotId,
      };
      sources.push({ filePath, record });
    }
    return files;
  }

  async collectSaveStateLibrarySources(
    game: GameToBackUp,
    sources: BackupFileSource[],
    copies: StillCopies,
  ): Promise<FolderFile[]> {
    const folders = findGameFolders(this.pathResolver, game);
    const files = await copies.copyFolder(folders.saveStateLibrary);
    return addFolder(files, {
      archiveRoot: "save-state-library",
      gameId: game.id,
      role: "saveStateLibrary",
      sources,
    });
  }

  /** Battery saves and memory cards, of every core that the game was played with. */
  async collectGameSaveSources(
    { id: gameId }: GameToBackUp,
    sources: BackupFileSource[],
    copies: StillCopies,
  ): Promise<void> {
    const { coreSaveDataDirectoryPath } = this.pathResolver.getPaths();
    // The folder names serve as core ids, and every core is tried for the game. Sorting makes the
    // order in the backup independent of how the system lists them.
    for (const coreId of (await listNames(coreSaveDataDirectoryPath)).sort()) {
      const folderPath = this.pathResolver.resolveCoreSaveDataDirectoryPath(gameId, coreId);
      const archiveRoot = toBackupArchivePath("game-saves", gameId, coreId);
      for (const { filePath, relativePath } of await copies.copyFolder(folderPath)) {
        // A "card.mcr" of the core "beetle" becomes "game-saves/g1/beetle/card.mcr", so cores with
        // equal file names don't collide.
        const archivePath = toBackupArchivePath(archiveRoot, relativePath);
        sources.push({ filePath, record: { gameId, path: archivePath, role: "gameSave" } });
      }
    }
  }
}

/**
 * Expects the separators of the system, not those of the archive. "beetle/autosave.ss" gives core
 * "beetle", slot "autosave" and kind "state". A PNG with the same base name gets the same slot as
 * its preview. A file without a folder above it has no core, hence null.
 */
export function parseSaveStateRelativePath(relativePath: string): {
  coreId: string | null;
  fileKind: "preview" | "state";
  slotId: string;
} {
  return {
    coreId: relativePath.split(path.sep).at(-2) ?? null,
    fileKind: normalizeFileExtension(relativePath) === "png" ? "preview" : "state",
    slotId: path.parse(relativePath).name,
  };
}

/**
 * Gives null for anything that isn't a cover in the library's folder: no URL, another prefix, no
 * name after it, or a name that can't be decoded.
 */
export function resolveManagedArtworkFileName(coverUrl: string | null | undefined): string | null {
  if (!coverUrl?.startsWith(managedArtworkPrefix)) return null;
  try {
    // Names are encoded in the URL, so "Lake%201.png" is "Lake 1.png" on disk. A broken sequence
    // such as "%zz" throws, which the catch turns into null.
    const fileName = decodeURIComponent(coverUrl.slice(managedArtworkPrefix.length));
    // The name is joined to the artwork folder, and ".." could lead out of it. This also turns
    // down a name such as "a..b.png".
    return fileName && !fileName.includes("..") ? fileName : null;
  } catch {
    return null;
  }
}

/**
 * Indented by two spaces, so the files in a backup can be read by people. The value must not be
 * undefined, for which there is no JSON; `addRecord` skips such values before.
 */
export function toJson(value: unknown): Buffer {
  return Buffer.from(JSON.stringify(value, null, 2));
}

/**
 * Puts every file below the root and the game's id, so files of the same name from two games stay
 * apart. Gives back the list it was given, for callers that need the sizes.
 */
function addFolder(
  files: FolderFile[],
  {
    archiveRoot,
    gameId,
    role,
    sources,
  }: { archiveRoot: string; gameId: string; role: BackupFileRole; sources: BackupFileSource[] },
): FolderFile[] {
  for (const { filePath, relativePath } of files) {
    const archivePath = toBackupArchivePath(archiveRoot, gameId, relativePath);
    sources.push({ filePath, record: { gameId, path: archivePath, role } });
  }
  return files;
}
