/*
 * Adds to a kept place the two sockets through which its player is reached, and shows the place to
 * others. Entering closes the old sockets and makes a new input token, while the resume token
 * stays with the player. Disconnecting keeps the player in the place; leaving empties it.
 */
import type { NetplayRoomPlayer } from "@retrovane/shared/netplay";
import { createToken, Place } from "./place.ts";
import type { PlayerSocket } from "./player-socket.ts";

/** Who takes a place, and how. */
export interface RoomPlayer {
  installationId: string;
  /** The address by which the player reaches this program. */
  origin: string;
  supportsStateFileRelay: boolean;
}

export class RoomPlace extends Place<RoomPlayer> {
  control: PlayerSocket | null = null;
  input: PlayerSocket | null = null;
  inputSocketToken = "";
  runtimeState = "disconnected";

  /**
   * A player with only one of the two sockets isn't here yet.
   */
  get isHere(): boolean {
    return this.control !== null && this.input !== null;
  }

  get view(): NetplayRoomPlayer {
    const connection = this.control ? "connected" : "disconnected";
    return {
      displayNumber: this.index + 1,
      inputConnected: this.input !== null,
      lastSeenAgeMs: this.player && Math.round(performance.now() - this.lastSeenAt),
      occupied: this.player !== null,
      playerIndex: this.index,
      role: this.role,
      runtimeState: this.runtimeState,
      status: this.player ? connection : "empty",
      supportsStateFileRelay: this.player?.supportsStateFileRelay ?? false,
    };
  }

  /** What the sockets that it replaces say from now on means nothing. */
  enter(player: RoomPlayer, control: PlayerSocket): void {
    this.disconnect("replaced");
    this.keepFor(player);
    this.control = control;
    this.inputSocketToken = createToken();
  }

  disconnect(reason: string): void {
    // Both fields are cleared before the sockets close, so whoever compares a closing socket with
    // the place finds that it no longer belongs to it.
    const { control, input } = this;
    this.control = null;
    this.input = null;
    control?.close(reason);
    input?.close(reason);
  }

  leave(): void {
    this.disconnect("left");
    this.giveUp();
    this.inputSocketToken = "";
    this.runtimeState = "disconnected";
  }
}
