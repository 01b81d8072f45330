import {
  isActiveDesktopNetplayPhase,
  isSameLobbyLaunch,
  type NetplayLobby,
  type NetplayLobbyPendingLaunch,
} from "@retrovane/shared/netplay";
import type { NetplayRooms } from "./lent-rom-folders.ts";

interface LostRequestsLobby {
  publishGameRoom(room: { proposalId: string; roomInviteCode: string }): void;
}

/** What the host tells the lobby just as the line breaks is told again after the reconnect. */
export class LostRequests {
  private room?: { launch: NetplayLobbyPendingLaunch; roomInviteCode: string };

  constructor(
    private readonly lobby: LostRequestsLobby,
    private readonly rooms: NetplayRooms,
  ) {}

  reset(): void {
    this.room = undefined;
  }

  noteRoom(roomInviteCode: string, launch: NetplayLobbyPendingLaunch | null | undefined): void {
    this.room = launch ? { launch, roomInviteCode } : undefined;
  }

  /** Given the lobby as the relay has it now. */
  repeat({ pendingLaunch }: NetplayLobby): void {
    if (!this.room || pendingLaunch?.status !== "preparing") return;
    const { launch, roomInviteCode } = this.room;
    if (isSameLobbyLaunch(launch, pendingLaunch) && this.isRoomOpen(roomInviteCode)) {
      this.lobby.publishGameRoom({ proposalId: launch.proposalId, roomInviteCode });
    }
  }

  private isRoomOpen(roomInviteCode: string): boolean {
    const { inviteCode, phase } = this.rooms.getSnapshot();
    return inviteCode === roomInviteCode && isActiveDesktopNetplayPhase(phase);
  }
}
