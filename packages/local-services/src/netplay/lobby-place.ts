/*
 * Adds to a place what a lobby needs: the player's socket and the view shown to others. Player and
 * socket are separate, so a place can stay taken while its line is broken.
 */
import type { NetplayLobbyCapabilities, NetplayLobbyPlayer } from "@retrovane/shared/netplay";
import { Place } from "./place.ts";
import type { PlayerSocket } from "./player-socket.ts";

export interface LobbyPlayer {
  capabilities: NetplayLobbyCapabilities;
  displayName: string | null;
  installationId: string;
  /** The address by which the player reaches this program. */
  origin: string;
}

/**
 * By index: 0 is amber, 1 is cyan, and a further place would be violet.
 */
const colors = ["amber", "cyan"];
const noCapabilities: NetplayLobbyCapabilities = {
  supportsLobby: false,
  supportsLobbyVoice: false,
  supportsMultiGameLobby: false,
  supportsTemporarySessionRomRelay: false,
};

export class LobbyPlace extends Place<LobbyPlayer> {
  socket: PlayerSocket | null = null;

  get view(): NetplayLobbyPlayer {
    // Only matters while the place has a player; otherwise the status is `empty`.
    const connection = this.socket ? "connected" : "reconnecting";
    return {
      capabilities: this.player?.capabilities ?? noCapabilities,
      color: colors[this.index] ?? "violet",
      connected: this.socket !== null,
      displayName: this.player?.displayName ?? null,
      displayNumber: this.index + 1,
      occupied: this.player !== null,
      playerIndex: this.index,
      role: this.role,
      status: this.player ? connection : "empty",
    };
  }

  leave(): void {
    // Merely forgets the socket, without closing it.
    this.socket = null;
    this.giveUp();
  }
}
