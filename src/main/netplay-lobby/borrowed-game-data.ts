import path from "node:path";
import { borrowedGameIdStart } from "@retrovane/shared/library";
import { isActiveDesktopNetplayPhase } from "@retrovane/shared/netplay";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import type { RunnerProcessManager } from "../runner/runner-process-manager.ts";
import type { NetplayRooms } from "./lent-rom-folders.ts";
import { listFolders, removeFolder } from "./temporary-rom-storage.ts";

/**
 * What a borrowed game has saved: nothing can load it once its room is over. Copies in the save-state
 * library, screenshots and clips lie elsewhere, and stay.
 */
export class BorrowedGameData {
  constructor(
    private readonly paths: DesktopManagedLibraryPathResolver,
    private readonly rooms: Pick<NetplayRooms, "getSnapshot">,
    private readonly runner: Pick<RunnerProcessManager, "getStatusSnapshot">,
  ) {}

  async clear(): Promise<void> {
    const paths = this.paths.getPaths();
    const folders = [
      paths.saveStatesDirectoryPath,
      path.join(paths.saveStatesDirectoryPath, ".netplay"),
      ...(await listFolders(paths.coreNetplaySaveDataDirectoryPath)),
      ...(await listFolders(paths.coreSaveDataDirectoryPath)),
    ];
    for (const folder of folders) {
      for (const gameFolder of await listFolders(folder)) {
        const gameId = path.basename(gameFolder);
        const isBorrowed = gameId.startsWith(borrowedGameIdStart);
        if (!isBorrowed || this.isPlayed(gameId)) continue;
        await removeFolder(gameFolder).catch(() => {}); // the next start tries again
      }
    }
  }

  /** Also while the game is launched: who was cut off comes back to the same room. */
  private isPlayed(gameId: string): boolean {
    const { inviteCode, phase } = this.rooms.getSnapshot();
    const isOfRoom =
      inviteCode !== null &&
      isActiveDesktopNetplayPhase(phase) &&
      gameId.startsWith(`${borrowedGameIdStart}${inviteCode}-`);
    return isOfRoom || gameId === this.runner.getStatusSnapshot().activeSession?.gameId;
  }
}
