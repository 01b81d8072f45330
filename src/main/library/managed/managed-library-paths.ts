/*
 * Builds the paths of the managed library from the user-data folder, as plain strings. The resolve
 * methods start from getPaths, which keeps one set of folders and rebuilds it when the root moves,
 * and then add ids and file names made fit for a path. Callers should ask again instead of keeping
 * a result, since a path made before the root moved still points to the old place. Making the
 * folders is left to others.
 */
import path from "node:path";
import { app } from "electron";
import {
  sanitizeManagedFileName,
  sanitizeTitleAsFileName,
  sanitizePathSegment as segment,
} from "./path-segments.ts";

export interface DesktopManagedLibraryPaths {
  artworkDirectoryPath: string;
  biosDirectoryPath: string;
  /**
   * A file inside the BIOS folder, unlike the other entries, which are folders.
   */
  biosLibraryFilePath: string;
  cheatsDirectoryPath: string;
  /**
   * Holds a folder for each game and, beside them, the cache of recordings.
   */
  clipsDirectoryPath: string;
  configsDirectoryPath: string;
  coreNetplaySaveDataDirectoryPath: string;
  coreSaveDataDirectoryPath: string;
  coreSystemDataDirectoryPath: string;
  metadataDirectoryPath: string;
  netplayRelayDirectoryPath: string;
  preferencesDirectoryPath: string;
  romsDirectoryPath: string;
  /**
   * The parent of the others; getPaths compares it to tell whether the set is still current.
   */
  rootDirectoryPath: string;
  saveStateLibraryDirectoryPath: string;
  /**
   * Also holds the netplay states, in folders of their own whose names begin with a dot.
   */
  saveStatesDirectoryPath: string;
  screenshotsDirectoryPath: string;
}

/** The one place that knows where the managed library lies. It never touches the disk. */
export class DesktopManagedLibraryPathResolver {
  /**
   * Absent until the first call of getPaths, and replaced as a whole when the root changes.
   */
  private paths?: DesktopManagedLibraryPaths;

  /** A profile redirects the user-data folder after start. */
  getPaths(): DesktopManagedLibraryPaths {
    const root = path.join(app.getPath("userData"), "managed-library");
    // Callers share this object as long as the root stays the same, so changing it would change it
    // for them all.
    if (this.paths?.rootDirectoryPath !== root) this.paths = this.createPaths(root);
    return this.paths;
  }

  private createPaths(root: string): DesktopManagedLibraryPaths {
    const at = (...names: string[]) => path.join(root, ...names);
    return {
      artworkDirectoryPath: at("artwork"),
      biosDirectoryPath: at("bios"),
      biosLibraryFilePath: at("bios", "bios-library.json"),
      cheatsDirectoryPath: at("cheats"),
      clipsDirectoryPath: at("clips"),
      configsDirectoryPath: at("configs"),
      coreNetplaySaveDataDirectoryPath: at("core-data", "netplay-saves"),
      coreSaveDataDirectoryPath: at("core-data", "saves"),
      coreSystemDataDirectoryPath: at("core-data", "system"),
      metadataDirectoryPath: at("metadata"),
      netplayRelayDirectoryPath: at(".netplay-relay"),
      preferencesDirectoryPath: at("preferences"),
      romsDirectoryPath: at("roms"),
      rootDirectoryPath: root,
      saveStateLibraryDirectoryPath: at("save-state-library"),
      saveStatesDirectoryPath: at("save-states"),
      screenshotsDirectoryPath: at("screenshots"),
    };
  }

  /**
   * An empty file name gives rom.bin.
   */
  resolveManagedRomFilePath(gameId: string, fileName: string): string {
    return path.join(this.getPaths().romsDirectoryPath, gameId, sanitizeManagedFileName(fileName));
  }

  resolveLibraryGameDiscSetPlaylistFilePath(discSetId: string): string {
    return path.join(
      this.getPaths().metadataDirectoryPath,
      "disc-sets",
      `${segment(discSetId)}.m3u`,
    );
  }

  /**
   * The core comes before the game here, the other way round from save states.
   */
  resolveCoreSaveDataDirectoryPath(gameId: string, coreId: string): string {
    return path.join(this.getPaths().coreSaveDataDirectoryPath, segment(coreId), segment(gameId));
  }

  /**
   * Each player of a session gets a folder, so that their saves don't overwrite one another.
   */
  resolveNetplayCoreSaveDataDirectoryPath(
    gameId: string,
    coreId: string,
    sessionKey: string,
    playerIndex: number,
  ): string {
    // The index counts from 0 and the folder from 1: 0 gives player-1, 2.5 rounds to 3 and gives
    // player-4, and anything below 0 counts as 0.
    return path.join(
      this.getPaths().coreNetplaySaveDataDirectoryPath,
      segment(coreId),
      segment(gameId),
      segment(sessionKey),
      `player-${Math.max(0, Math.round(playerIndex)) + 1}`,
    );
  }

  /**
   * Shared by the games of a core, as no game id is part of it; an empty core id gives the folder
   * "default".
   */
  resolveCoreSystemDataDirectoryPath(coreId: string): string {
    return path.join(this.getPaths().coreSystemDataDirectoryPath, segment(coreId));
  }

  resolveManagedBiosFilePath(platformId: string, recordId: string, fileName: string): string {
    return path.join(
      this.getPaths().biosDirectoryPath,
      segment(platformId),
      segment(recordId),
      sanitizeManagedFileName(fileName),
    );
  }

  /**
   * Without a core the state lies directly in the game's folder; with one it lies a folder deeper,
   * so the same slot of two cores doesn't clash.
   */
  resolveSaveStateFilePath(gameId: string, slotId: string): string {
    return path.join(this.getPaths().saveStatesDirectoryPath, segment(gameId), state(slotId));
  }

  resolveSaveStatePreviewFilePath(gameId: string, slotId: string): string {
    return path.join(this.getPaths().saveStatesDirectoryPath, segment(gameId), image(slotId));
  }

  resolveCoreSaveStateFilePath(gameId: string, coreId: string, slotId: string): string {
    return path.join(this.coreSaveStateDirectoryPath(gameId, coreId), state(slotId));
  }

  resolveCoreSaveStatePreviewFilePath(gameId: string, coreId: string, slotId: string): string {
    return path.join(this.coreSaveStateDirectoryPath(gameId, coreId), image(slotId));
  }

  /**
   * Depends on the session alone, not on a game or a core.
   */
  resolveNetplaySnapshotDirectoryPath(sessionId: string): string {
    return path.join(this.getPaths().saveStatesDirectoryPath, ".netplay-sync", segment(sessionId));
  }

  /**
   * The name is fixed, so a session has one snapshot and a new one takes the place of the last.
   */
  resolveNetplaySnapshotStateFilePath(sessionId: string): string {
    return path.join(this.resolveNetplaySnapshotDirectoryPath(sessionId), "state.ss");
  }

  resolveNetplaySnapshotPreviewFilePath(sessionId: string): string {
    return path.join(this.resolveNetplaySnapshotDirectoryPath(sessionId), "preview.png");
  }

  /**
   * Laid out like the states of a core, but below .netplay and with a folder for the session, so
   * netplay doesn't overwrite the player's own slots.
   */
  resolveNetplayCoreSaveStateFilePath(
    gameId: string,
    coreId: string,
    sessionKey: string,
    slotId: string,
  ): string {
    return path.join(this.netplaySlotDirectoryPath(gameId, coreId, sessionKey), state(slotId));
  }

  resolveNetplayCoreSaveStatePreviewFilePath(
    gameId: string,
    coreId: string,
    sessionKey: string,
    slotId: string,
  ): string {
    return path.join(this.netplaySlotDirectoryPath(gameId, coreId, sessionKey), image(slotId));
  }

  /**
   * Proposals lie within their lobby and transfers within their proposal, so removing one folder
   * takes along what belongs to it.
   */
  resolveNetplayTemporaryRomLobbyDirectoryPath(lobbyId: string): string {
    return path.join(this.getPaths().netplayRelayDirectoryPath, segment(lobbyId));
  }

  resolveNetplayTemporaryRomProposalDirectoryPath(lobbyId: string, proposalId: string): string {
    return path.join(
      this.resolveNetplayTemporaryRomLobbyDirectoryPath(lobbyId),
      segment(proposalId),
    );
  }

  resolveNetplayTemporaryRomTransferDirectoryPath(
    lobbyId: string,
    proposalId: string,
    transferId: string,
  ): string {
    return path.join(
      this.resolveNetplayTemporaryRomProposalDirectoryPath(lobbyId, proposalId),
      segment(transferId),
    );
  }

  /**
   * State, preview and metadata of an entry share this folder under fixed names, so the entry's id
   * is what tells them from those of others.
   */
  resolveSaveStateLibraryEntryDirectoryPath(gameId: string, entryId: string): string {
    return path.join(
      this.getPaths().saveStateLibraryDirectoryPath,
      segment(gameId),
      segment(entryId),
    );
  }

  resolveSaveStateLibraryEntryMetadataFilePath(gameId: string, entryId: string): string {
    return path.join(
      this.resolveSaveStateLibraryEntryDirectoryPath(gameId, entryId),
      "metadata.json",
    );
  }

  resolveSaveStateLibraryEntryPreviewFilePath(gameId: string, entryId: string): string {
    return path.join(
      this.resolveSaveStateLibraryEntryDirectoryPath(gameId, entryId),
      "preview.png",
    );
  }

  resolveSaveStateLibraryEntryStateFilePath(gameId: string, entryId: string): string {
    return path.join(this.resolveSaveStateLibraryEntryDirectoryPath(gameId, entryId), "state.ss");
  }

  resolveCheatSetsFilePath(gameId: string): string {
    return path.join(this.getPaths().cheatsDirectoryPath, segment(gameId), "cheats.json");
  }

  resolveScreenshotFilePath(gameId: string, screenshotId: string): string {
    // A title of nothing but dots has nothing left after sanitizing: "...." gives screenshot.png
    // instead of a bare extension.
    const baseName = sanitizeTitleAsFileName(screenshotId) || "screenshot";
    return path.join(this.getPaths().screenshotsDirectoryPath, segment(gameId), `${baseName}.png`);
  }

  resolveClipLibraryEntryDirectoryPath(gameId: string, entryId: string): string {
    return path.join(this.getPaths().clipsDirectoryPath, segment(gameId), segment(entryId));
  }

  resolveClipLibraryEntryMetadataFilePath(gameId: string, entryId: string): string {
    return path.join(this.resolveClipLibraryEntryDirectoryPath(gameId, entryId), "metadata.json");
  }

  resolveClipLibraryEntryThumbnailFilePath(gameId: string, entryId: string): string {
    return path.join(this.resolveClipLibraryEntryDirectoryPath(gameId, entryId), "thumbnail.png");
  }

  /**
   * The video keeps the name it is given, once sanitized, while the entry's metadata and thumbnail
   * have fixed names.
   */
  resolveClipLibraryEntryVideoFilePath(
    gameId: string,
    entryId: string,
    videoFileName: string,
  ): string {
    return path.join(
      this.resolveClipLibraryEntryDirectoryPath(gameId, entryId),
      sanitizeManagedFileName(videoFileName),
    );
  }

  /**
   * Lies within the clips folder, so it moves along when that folder is a link to another disk.
   */
  resolveClipRecordingCacheDirectoryPath(cacheKey: string): string {
    return path.join(this.getPaths().clipsDirectoryPath, ".recording-cache", segment(cacheKey));
  }

  /**
   * State and preview both go through here, which keeps them side by side.
   */
  private coreSaveStateDirectoryPath(gameId: string, coreId: string): string {
    return path.join(this.getPaths().saveStatesDirectoryPath, segment(gameId), segment(coreId));
  }

  /**
   * The session comes last, so the sessions of one game and core lie together.
   */
  private netplaySlotDirectoryPath(gameId: string, coreId: string, sessionKey: string): string {
    return path.join(
      this.getPaths().saveStatesDirectoryPath,
      ".netplay",
      segment(gameId),
      segment(coreId),
      segment(sessionKey),
    );
  }
}

/**
 * The extension is added after sanitizing, so it stays as it is whatever the slot's id: "slot-1"
 * gives slot-1.ss.
 */
function state(slotId: string): string {
  return `${segment(slotId)}.ss`;
}

/**
 * Shares its base name with the state of the same slot, so one can be found from the other.
 */
function image(slotId: string): string {
  return `${segment(slotId)}.png`;
}
