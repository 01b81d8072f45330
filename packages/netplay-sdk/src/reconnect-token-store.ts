/*
 * Holds the ticket for getting back into a room: a join replaces it whole, a later epoch changes
 * `roomEpoch` alone, and without a ticket that epoch is ignored.
 */
import type { NetplayReconnectTicket, NetplayRoomJoinedMessage } from "./room-messages.ts";

export class ReconnectTokenStore {
  #ticket: NetplayReconnectTicket | null = null;

  current(): NetplayReconnectTicket | null {
    return this.#ticket;
  }

  applyRoomJoined({ resumeToken, roomEpoch, yourPlayerIndex }: NetplayRoomJoinedMessage): void {
    this.#ticket = { playerIndex: yourPlayerIndex, resumeToken, roomEpoch };
  }

  updateAcceptedEpoch(roomEpoch: number): void {
    if (this.#ticket) this.#ticket = { ...this.#ticket, roomEpoch };
  }

  clear(): void {
    this.#ticket = null;
  }
}
