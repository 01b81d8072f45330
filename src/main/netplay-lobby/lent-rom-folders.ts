import {
  type DesktopNetplayStateSnapshot,
  isActiveDesktopNetplayPhase,
} from "@retrovane/shared/netplay";
import type { DesktopNetplayTemporaryRomStorageService } from "./temporary-rom-storage.ts";

export interface NetplayRooms {
  getSnapshot(): DesktopNetplayStateSnapshot;
  subscribe(listener: (snapshot: DesktopNetplayStateSnapshot) => void): () => void;
}

/** Removes what was lent in a lobby that is over, once no room can be playing it any longer. */
export class LentRomFolders {
  private readonly leftLobbyIds = new Set<string>();

  constructor(
    private readonly storage: DesktopNetplayTemporaryRomStorageService,
    private readonly rooms: NetplayRooms,
  ) {
    rooms.subscribe(() => this.removeUnused());
  }

  /** Also for a lobby to which the player has come back. */
  keep(lobbyId: string): void {
    this.leftLobbyIds.delete(lobbyId);
  }

  release(lobbyId: string): void {
    this.leftLobbyIds.add(lobbyId);
    this.removeUnused();
  }

  private removeUnused(): void {
    if (isActiveDesktopNetplayPhase(this.rooms.getSnapshot().phase)) return;
    for (const lobbyId of this.leftLobbyIds) {
      this.storage.cleanupLobby(lobbyId).catch(() => {}); // the next start tries again
    }
    this.leftLobbyIds.clear();
  }
}
