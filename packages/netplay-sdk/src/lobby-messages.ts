import type {
  LobbyActivityKind,
  LobbyGameCandidate,
  NetplayLobby,
  NetplayLobbyChatMessage,
  NetplayLobbyReadinessStatus,
  NetplayPublicLobbySummary,
  NetplayVoiceGrant,
} from "@retrovane/shared/netplay";
import type { NetplayRelayError } from "./room-messages.ts";

export interface NetplayLobbyRomTransferGrant {
  chunkCount: number;
  chunkSizeBytes: number;
  proposalId: string;
  relayUrl: string;
  role: "upload" | "download";
  sha256: string;
  sizeBytes: number;
  token: string;
  transferId: string;
}

/** Gives a player's own place in a lobby back. */
export interface NetplayLobbyReconnectTicket {
  lobbyEpoch: number;
  playerIndex: number;
  resumeToken: string;
}

interface LobbyEvent {
  eventSeq: number;
  lobbyEpoch: number;
}

/** What the relay sends to a player in a lobby. */
export type NetplayLobbyServerMessage =
  | (LobbyEvent & {
      lobby: NetplayLobby;
      resumeToken: string;
      type: "lobbyJoined";
      voice?: NetplayVoiceGrant | null;
      yourPlayerIndex: number;
    })
  | (LobbyEvent & { lobby: NetplayLobby; type: "lobbyStateChanged" })
  | (LobbyEvent & { lobby: NetplayLobby | null; reason: string; type: "lobbyClosed" })
  | (LobbyEvent & { type: "voiceTokenRefreshed"; voice: NetplayVoiceGrant })
  | { message: NetplayLobbyChatMessage; type: "chatMessage" }
  | {
      grant: NetplayLobbyRomTransferGrant;
      type: "romTransferUploadGranted" | "romTransferDownloadReady";
    }
  | (NetplayRelayError & { type: "error" })
  | { type: "pong" };

/** What a player sends to the relay in a lobby. */
export type NetplayLobbyClientMessage =
  | { type: "ping" }
  | ({ lobbyEpoch: number } & (
      | { body: string; type: "chat" }
      | { game: LobbyGameCandidate; type: "selectGame" }
      | {
          detail: string | null;
          proposalId: string;
          status: NetplayLobbyReadinessStatus;
          type: "setGameReadiness";
        }
      | { proposalId: string; receiverPlayerIndex: number; type: "requestRomTransfer" }
      | { proposalId: string; type: "launchGame" | "returnToLobby" }
      | { proposalId: string; roomInviteCode: string; type: "publishGameRoom" }
      | { type: "refreshVoiceToken" }
      | { kind: LobbyActivityKind; type: "reportActivity" }
      | { reason: string; type: "leave" }
    ));

export interface NetplayPublicLobbyDirectoryMessage {
  lobbies: NetplayPublicLobbySummary[];
  type: "snapshot";
}

const serverMessageTypes: Record<NetplayLobbyServerMessage["type"], true> = {
  chatMessage: true,
  error: true,
  lobbyClosed: true,
  lobbyJoined: true,
  lobbyStateChanged: true,
  pong: true,
  romTransferDownloadReady: true,
  romTransferUploadGranted: true,
  voiceTokenRefreshed: true,
};

export function encodeLobbyClientMessage(message: NetplayLobbyClientMessage): string {
  return JSON.stringify(message);
}

/** Looks at the type alone. */
export function decodeLobbyServerMessage(text: string): NetplayLobbyServerMessage {
  const message = JSON.parse(text);
  if (typeof message?.type !== "string") {
    throw new Error("Lobby server message is missing a type.");
  }
  if (!Object.hasOwn(serverMessageTypes, message.type)) {
    throw new Error(`Unknown lobby server message type: ${message.type}`);
  }
  return message;
}

export function decodePublicLobbyDirectoryServerMessage(
  text: string,
): NetplayPublicLobbyDirectoryMessage {
  const message = JSON.parse(text);
  if (message?.type !== "snapshot") {
    throw new Error("Public lobby directory message is not a snapshot.");
  }
  if (!Array.isArray(message.lobbies)) {
    throw new Error("Public lobby directory snapshot is missing lobbies.");
  }
  return message;
}

export const LobbyMessageCodec = {
  decode: decodeLobbyServerMessage,
  encode: encodeLobbyClientMessage,
};
