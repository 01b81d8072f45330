import type { PlatformId } from "../platform/index.ts";
import type { LobbyGameCandidate, NetplayLobby, NetplayLobbyChatMessage } from "./lobby.ts";
import type { DesktopNetplayStartingPoint } from "./room-state.ts";
import type { NetplayVoiceDescriptor } from "./session-descriptor.ts";
import type { NetplayTransferProgress } from "./transfer-progress.ts";
import { initialNetplayVoiceGrantState, type NetplayVoiceGrantState } from "./voice.ts";

export type DesktopNetplayLobbyPhase =
  "idle" | "creating" | "joining" | "connected" | "reconnecting" | "error" | "closed";

/** What was looked up about a selected game that isn't in the local library. */
export interface DesktopNetplayLobbySelectedGameMetadata {
  coverAssetUrl: string | null;
  description: string;
  genreTags: string[];
  systemId: PlatformId;
  title: string;
}

/** Replaced whole on every change. */
export interface DesktopNetplayLobbyStateSnapshot {
  assignedPlayerIndex: number | null;
  chatMessages: NetplayLobbyChatMessage[];
  connected: boolean;
  errorMessage: string | null;
  inviteCode: string | null;
  lobby: NetplayLobby | null;
  phase: DesktopNetplayLobbyPhase;
  reconnectTicketAvailable: boolean;
  selectedGameMetadata: DesktopNetplayLobbySelectedGameMetadata | null;
  /** Where the selected game's ROM is: in the library, or received; never both. */
  selectedLocalLibraryGameId: string | null;
  /** Where the host's next room begins. */
  selectedStartingPoint: DesktopNetplayStartingPoint;
  selectedTemporaryRomFilePath: string | null;
  transferProgress: NetplayTransferProgress | null;
  voice: NetplayVoiceGrantState;
}

export const defaultDesktopNetplayLobbyStateSnapshot: DesktopNetplayLobbyStateSnapshot = {
  assignedPlayerIndex: null,
  chatMessages: [],
  connected: false,
  errorMessage: null,
  inviteCode: null,
  lobby: null,
  phase: "idle",
  reconnectTicketAvailable: false,
  selectedGameMetadata: null,
  selectedLocalLibraryGameId: null,
  selectedStartingPoint: { kind: "fresh" },
  selectedTemporaryRomFilePath: null,
  transferProgress: null,
  voice: initialNetplayVoiceGrantState,
};

export interface DesktopNetplayCreateLobbyRequest {
  displayName?: string;
  initialGame?: LobbyGameCandidate;
  initialLibraryGameId?: string;
  visibility?: "public" | "private";
  voice?: NetplayVoiceDescriptor | null;
}

/** What keeps a lobby from being closed as unused. */
export type LobbyActivityKind = "voiceSpeaking" | "gameplayActive";
