import type { CoreId, PlatformId } from "../platform/index.ts";
import type { NetplayVoiceView } from "./voice.ts";

export interface NetplayLobbyCapabilities {
  supportsLobby: boolean;
  supportsLobbyVoice: boolean;
  supportsMultiGameLobby: boolean;
  supportsTemporarySessionRomRelay: boolean;
}

export interface NetplayLobbyPlayer {
  capabilities: NetplayLobbyCapabilities;
  /** A name such as "amber", or a colour value. */
  color: string;
  connected: boolean;
  displayName: string | null;
  /** From 1, as shown to players. */
  displayNumber: number;
  occupied: boolean;
  /** From 0. */
  playerIndex: number;
  role: string;
  status: "connected" | "reconnecting" | "disconnected" | "empty";
}

/** A game proposed to a lobby. Players have it when they hold a ROM with the same digest. */
export interface LobbyGameCandidate {
  contentSha256?: string | null;
  coreId: CoreId;
  /** Of its file: some cores go by it. Lower case, without the dot. */
  fileExtension?: string;
  /** False for a disc in several files, which can't be lent. */
  isLendable?: boolean;
  romSizeBytes?: number | null;
  startStateLabel?: string;
  systemId: PlatformId;
  title: string;
}

export interface NetplayLobbySelectedGame {
  game: LobbyGameCandidate;
  proposalId: string;
}

export type NetplayLobbyReadinessStatus =
  "ready" | "notReady" | "missingRom" | "unsupported" | "unknown";

export interface NetplayLobbyGameReadiness {
  detail: string | null;
  playerIndex: number;
  proposalId: string;
  status: NetplayLobbyReadinessStatus;
  updatedAtMs: number;
}

/** The way from the lobby into the room where its game is played. */
export interface NetplayLobbyPendingLaunch {
  proposalId: string;
  requestedAtMs: number;
  /** The room to join once the status is "ready". */
  roomInviteCode: string | null;
  status: "preparing" | "ready";
}

/** One proposal can be launched again and again. */
export function isSameLobbyLaunch(
  launch: NetplayLobbyPendingLaunch,
  other: NetplayLobbyPendingLaunch | undefined,
): boolean {
  return launch.proposalId === other?.proposalId && launch.requestedAtMs === other.requestedAtMs;
}

export interface NetplayLobbyChatMessage {
  body: string;
  messageId: string;
  playerIndex: number;
  sentAtMs: number;
}

/** The relay's record of a lobby, kept as received. */
export interface NetplayLobby {
  capabilities: NetplayLobbyCapabilities;
  eventSeq: number;
  gameReadiness?: NetplayLobbyGameReadiness[];
  inviteCode: string;
  lobbyEpoch: number;
  lobbyId: string;
  pendingLaunch: NetplayLobbyPendingLaunch | null;
  players: NetplayLobbyPlayer[];
  selectedGame: NetplayLobbySelectedGame | null;
  status: string;
  voice?: NetplayVoiceView | null;
}

export interface NetplayLobbyPreview {
  inviteCode: string;
  lobby: NetplayLobby;
}

/** One lobby of the public list. */
export interface NetplayPublicLobbySummary {
  createdAtMs: number;
  hostedBy: string;
  inviteCode: string;
  lobbyId: string;
  maxPlayers: number;
  openSlots: number;
  playerCount: number;
  selectedGame: Pick<LobbyGameCandidate, "systemId" | "title"> | null;
  status: string;
}
