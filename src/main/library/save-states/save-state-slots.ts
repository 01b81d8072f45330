/*
 * Works out where a game's save slots lie on disk, reports what each holds, and deletes them.
 * Nothing is cached: every call asks the file system again. Listing and deleting first check the
 * request, then resolveSlotFiles names the current place and perhaps an older one, and
 * findSlotFiles picks between them. A deletion ends with a new listing, so the caller sees what is
 * left.
 */
import { mkdir, rm, stat } from "node:fs/promises";
import path from "node:path";
import {
  desktopNetplaySaveStateSessionKey,
  netplaySaveStateSlotIds,
  type SaveDataMode,
  type SaveStateSlot,
  type SaveStateSlotId,
  type SaveStateSlotRequest,
  type SaveStateSlotsRequest,
  singlePlayerSaveStateSlotIds,
} from "@retrovane/shared/emulation";
import { findLastGameSaveTime, isDateToCome } from "../managed/game-saves.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { isSafePathSegment } from "../managed/path-segments.ts";
import { createCacheKey } from "../media/media-files.ts";
import { createDesktopSaveStatePreviewUrl } from "../media/media-urls.ts";

/** A game that closes writes its last files just after its autosave. */
const longestCloseMs = 10_000;

/**
 * Paths only: neither file has to exist.
 */
export interface SaveStateFiles {
  previewFilePath: string;
  stateFilePath: string;
}

/** Lists and deletes the slots that the runner writes. */
export class DesktopSaveStateSlotService {
  constructor(private readonly paths: DesktopManagedLibraryPathResolver) {}

  async listSaveStates(request: SaveStateSlotsRequest): Promise<SaveStateSlot[]> {
    const slotIds = resolveSaveStateSlotIdsForMode(request.saveDataMode);
    // The slots of one request share a folder, so the first stands for them all when the ids are
    // checked and the folder is found.
    const firstSlot = { ...request, slotId: slotIds[0] as SaveStateSlotId };
    assertSlotRequest(firstSlot);
    const { current } = this.resolveSlotFiles(firstSlot);
    // With recursive set, a folder that already exists is no error.
    await mkdir(path.dirname(current.stateFilePath), { recursive: true });
    // Looked up once and shared, as the slots are all compared with the same saves.
    const lastSaveTime = this.findLastGameSaveTime(request);
    return Promise.all(slotIds.map((slotId) => this.readSlot(request, slotId, lastSaveTime)));
  }

  async deleteSaveState(request: SaveStateSlotRequest): Promise<SaveStateSlot[]> {
    assertSlotRequest(request);
    const { current, legacy } = this.resolveSlotFiles(request);
    // This must be known before anything is removed. If the core's own state exists, only that one
    // goes and the older one shows up next. If not, the older state is the one on view, so it
    // goes, along with any preview left in the core's folder.
    const uncoversLegacy = legacy !== null && (await exists(current.stateFilePath));
    const deleted = legacy === null || uncoversLegacy ? [current] : [current, legacy];
    const filePaths = deleted.flatMap((files) => [files.stateFilePath, files.previewFilePath]);
    // force accepts files that are already gone, and other failures are ignored too. The listing
    // that follows still shows a state that could not be removed.
    await Promise.all(filePaths.map((filePath) => rm(filePath, { force: true }).catch(() => {})));
    return this.listSaveStates(request);
  }

  /**
   * Where a slot lies now and, where an older layout may still hold it, there too. The older layout
   * has no core folder; netplay never had it.
   */
  resolveSlotFiles({ coreId, gameId, saveDataMode, slotId }: SaveStateSlotRequest): {
    current: SaveStateFiles;
    legacy: SaveStateFiles | null;
  } {
    const legacy = {
      previewFilePath: this.paths.resolveSaveStatePreviewFilePath(gameId, slotId),
      stateFilePath: this.paths.resolveSaveStateFilePath(gameId, slotId),
    };
    // Without a core, the older layout is the only one and so counts as current. This comes before
    // the netplay test, so callers must have refused netplay without a core.
    if (!coreId) return { current: legacy, legacy: null };
    if (saveDataMode === "netplay") {
      const slot = [gameId, coreId, desktopNetplaySaveStateSessionKey, slotId] as const;
      return {
        current: {
          previewFilePath: this.paths.resolveNetplayCoreSaveStatePreviewFilePath(...slot),
          stateFilePath: this.paths.resolveNetplayCoreSaveStateFilePath(...slot),
        },
        legacy: null,
      };
    }
    return {
      current: {
        previewFilePath: this.paths.resolveCoreSaveStatePreviewFilePath(gameId, coreId, slotId),
        stateFilePath: this.paths.resolveCoreSaveStateFilePath(gameId, coreId, slotId),
      },
      legacy,
    };
  }

  /** The files that hold a slot's state at this moment, whichever layout they are in. */
  async findSlotFiles(request: SaveStateSlotRequest): Promise<SaveStateFiles> {
    const { current, legacy } = this.resolveSlotFiles(request);
    // When neither state exists, the older paths come back, so callers still have to test for the
    // file.
    return legacy === null || (await exists(current.stateFilePath)) ? current : legacy;
  }

  /** A room's games lie elsewhere, and start from a state that the players choose. */
  private findLastGameSaveTime({ coreId, gameId, saveDataMode }: SaveStateSlotsRequest): number {
    // Zero means no known save, and no state can be older than that.
    if (!coreId || saveDataMode === "netplay") return 0;
    try {
      return findLastGameSaveTime(this.paths.resolveCoreSaveDataDirectoryPath(gameId, coreId));
    } catch {
      return 0; // the game itself says so when its saves can't be read
    }
  }

  private async readSlot(
    request: SaveStateSlotsRequest,
    slotId: SaveStateSlotId,
    lastSaveTime: number,
  ): Promise<SaveStateSlot> {
    const files = await this.findSlotFiles({ ...request, slotId });
    // The state may vanish after findSlotFiles has seen it; the slot then counts as empty.
    const state = await stat(files.stateFilePath).catch(() => null);
    if (!state) {
      return {
        exists: false,
        isOlderThanGameSave: false,
        previewImageUrl: null,
        slotId,
        stateFilePath: null,
        updatedAt: null,
      };
    }
    const preview = await stat(files.previewFilePath).catch(() => null);
    const { current } = this.resolveSlotFiles({ ...request, slotId });
    // It would be newer than every save.
    const stateTime = isDateToCome(state.mtimeMs) ? 0 : state.mtimeMs;
    // A state from the older layout gets a null core in its preview address, because its image
    // isn't in the core's folder either.
    const isInCoreFolder = files.stateFilePath === current.stateFilePath;
    const coreId = isInCoreFolder ? (request.coreId ?? null) : null;
    // With a state at 50,000 ms, a save at 61,000 passes the limit of 60,000 and marks it older;
    // one at 60,000 exactly does not. A state dated in the future counts as time 0 here, but
    // updatedAt still gives the file's own date.
    return {
      exists: true,
      isOlderThanGameSave: lastSaveTime > stateTime + longestCloseMs,
      previewImageUrl:
        preview &&
        createDesktopSaveStatePreviewUrl(
          request.gameId,
          coreId,
          slotId,
          createCacheKey(preview),
          request.saveDataMode,
        ),
      slotId,
      stateFilePath: files.stateFilePath,
      updatedAt: state.mtime.toISOString(),
    };
  }
}

export function resolveSaveStateSlotIdsForMode(
  mode: SaveDataMode = "singlePlayer",
): readonly SaveStateSlotId[] {
  return mode === "netplay" ? netplaySaveStateSlotIds : singlePlayerSaveStateSlotIds;
}

/**
 * Exported because the library calls findSlotFiles directly, which doesn't go through
 * assertSlotRequest.
 */
export function assertNetplayCore({ coreId, saveDataMode }: SaveStateSlotsRequest): void {
  if (saveDataMode === "netplay" && !coreId) {
    throw new Error("Netplay save states require a core.");
  }
}

function assertSlotRequest(request: SaveStateSlotRequest): void {
  // The placeholder lets a request without a core pass, while an empty coreId is still refused.
  const ids = [request.gameId, request.slotId, request.coreId ?? "none"];
  if (!ids.every(isSafePathSegment)) throw new Error("Invalid save state identifier.");
  assertNetplayCore(request);
}

async function exists(filePath: string): Promise<boolean> {
  // Any failure of stat, not just a missing file, counts as absent.
  return (await stat(filePath).catch(() => null)) !== null;
}
