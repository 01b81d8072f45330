import type { NetplayLobbyServerMessage } from "@retrovane/netplay-sdk";
import {
  type DesktopNetplayStartingPoint,
  isActiveDesktopNetplayPhase,
  isSameLobbyLaunch,
  type LobbyGameCandidate,
  type NetplayLobby,
  type NetplayLobbyPendingLaunch,
} from "@retrovane/shared/netplay";
import type { NetplayRooms } from "./lent-rom-folders.ts";

export interface GameChoice {
  game: LobbyGameCandidate;
  /** Only the host needs to know what the game's label stands for. */
  startingPoint?: DesktopNetplayStartingPoint;
}

interface LostRequestsLobby {
  publishGameRoom(room: { proposalId: string; roomInviteCode: string }): void;
  selectGame(choice: GameChoice): void;
  setSelectedStartingPoint(startingPoint: DesktopNetplayStartingPoint): void;
}

/** They never mean a choice. */
const otherRefusals = /^(staleLobbyEpoch|lobbyRomRelay.*)$/;

/** What the host tells the lobby just as the line breaks is told again after the reconnect. */
export class LostRequests {
  /** Oldest first. The lobby answers each with a new proposal, refuses it, or drops it for a launch. */
  private choices: GameChoice[] = [];
  private refusedChoice?: GameChoice;
  private lobbyBefore: NetplayLobby | null = null;
  private room?: { launch: NetplayLobbyPendingLaunch; roomInviteCode: string };

  constructor(
    private readonly lobby: LostRequestsLobby,
    private readonly rooms: NetplayRooms,
  ) {}

  reset(): void {
    this.choices = [];
    this.lobbyBefore = null;
    this.room = undefined;
  }

  noteChoice(choice: GameChoice): void {
    this.choices.push(choice);
  }

  noteRoom(roomInviteCode: string, launch: NetplayLobbyPendingLaunch | null | undefined): void {
    this.room = launch ? { launch, roomInviteCode } : undefined;
  }

  /** To be called after each message, with the lobby as it is then. */
  follow(message: NetplayLobbyServerMessage, lobby: NetplayLobby | null): void {
    const { lobbyBefore } = this;
    this.lobbyBefore = lobby;
    if (message.type === "error" && !otherRefusals.test(message.code)) {
      this.refusedChoice = this.choices.at(-1);
    }
    if (!lobby) return;
    const { lobbyEpoch, pendingLaunch, selectedGame } = lobby;
    if (selectedGame && selectedGame.proposalId !== lobbyBefore?.selectedGame?.proposalId) {
      this.takeAnswer(selectedGame.game);
    }
    if (pendingLaunch) this.choices = [];
    // The relay refuses what was said in an earlier epoch.
    const isNewEpoch = lobbyEpoch !== lobbyBefore?.lobbyEpoch;
    if (message.type === "lobbyJoined" || isNewEpoch) this.repeat(lobby);
  }

  /** A relay may write a label otherwise: then it is the oldest choice that is answered. */
  private takeAnswer(shown: LobbyGameCandidate): void {
    const index = this.choices.findIndex(({ game }) => isSameGame(game, shown));
    const { startingPoint } = this.choices.splice(0, Math.max(index, 0) + 1).at(-1) ?? {};
    if (startingPoint) this.lobby.setSelectedStartingPoint(startingPoint);
  }

  private repeat({ pendingLaunch, selectedGame }: NetplayLobby): void {
    const choice = this.choices.at(-1);
    this.choices = [];
    if (pendingLaunch) this.repeatRoom(pendingLaunch);
    if (!choice || choice === this.refusedChoice) return;
    const { game, startingPoint } = choice;
    if (!isSameGame(game, selectedGame?.game)) this.lobby.selectGame(choice);
    else if (startingPoint) this.lobby.setSelectedStartingPoint(startingPoint);
  }

  private repeatRoom(pendingLaunch: NetplayLobbyPendingLaunch): void {
    if (!this.room || pendingLaunch.status !== "preparing") return;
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

/** What the lobby shows already isn't proposed anew: everybody would have to be ready again. */
function isSameGame(game: LobbyGameCandidate, shown: LobbyGameCandidate | undefined): boolean {
  return (["contentSha256", "startStateLabel"] as const).every(
    (name) => (game[name] ?? null) === (shown?.[name] ?? null),
  );
}
