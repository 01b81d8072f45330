/*
 * Describes the traffic between a player and the relay in a lobby, and turns it into JSON text and
 * back. The server messages are valibot records in one object, which gives both their static type
 * and the list of names that the decoder accepts. The records are not run here: decoding parses
 * the text and looks at the type, or for the public directory at the type and the list. What the
 * player sends is described by types alone and is written out as it is.
 */
import type {
  LobbyActivityKind,
  LobbyGameCandidate,
  NetplayLobbyReadinessStatus,
  NetplayPublicLobbySummary,
} from "@retrovane/shared/netplay";
import * as v from "valibot";
import { netplayLobbySchema } from "./lobby-schema.ts";
import { type AnyMessage, count, record, unchecked } from "./schema.ts";
import { lobbyVoiceGrant } from "./voice-schema.ts";

/** All of it is kept for each of the last lines, and goes to the page with each change. */
export const longestChatBody = 10_000;

/**
 * Spread into the messages that have a place in the lobby's order. The state machine compares the
 * epoch first and the sequence number only within the same epoch.
 */
const event = { eventSeq: count, lobbyEpoch: count };

/**
 * One shape for both ends of a transfer: the upload and the download message each carry it, and
 * role tells which end is meant.
 */
const romTransferGrant = record({
  chunkCount: count,
  chunkSizeBytes: count,
  proposalId: v.string(),
  relayUrl: v.string(),
  role: unchecked<"upload" | "download">(),
  sha256: v.string(),
  sizeBytes: count,
  token: v.string(),
  transferId: v.string(),
});

export type NetplayLobbyRomTransferGrant = v.InferOutput<typeof romTransferGrant>;

/** What the relay sends to a player in a lobby: the members of each message. */
export const lobbyServerMessages = {
  chatMessage: record({
    message: record({
      body: v.pipe(v.string(), v.maxLength(longestChatBody)),
      messageId: v.string(),
      playerIndex: count,
      sentAtMs: v.number(),
    }),
  }),
  error: record({ code: v.string(), message: v.string() }),
  lobbyClosed: record({
    ...event,
    lobby: v.nullable(netplayLobbySchema),
    reason: v.string(),
  }),
  lobbyJoined: record({
    ...event,
    lobby: netplayLobbySchema,
    resumeToken: v.string(),
    voice: v.nullish(lobbyVoiceGrant),
    yourPlayerIndex: count,
  }),
  lobbyStateChanged: record({ ...event, lobby: netplayLobbySchema }),
  pong: record({}),
  romTransferDownloadReady: record({ grant: romTransferGrant }),
  romTransferUploadGranted: record({ grant: romTransferGrant }),
  voiceTokenRefreshed: record({ ...event, voice: lobbyVoiceGrant }),
};

/**
 * Follows from the records above, so a message added there joins this union and is let through by
 * the decoder, with no second list to keep in step.
 */
export type NetplayLobbyServerMessage = AnyMessage<typeof lobbyServerMessages>;

/** Gives a player's own place in a lobby back. */
export interface NetplayLobbyReconnectTicket {
  /**
   * Moves on with each newer lobby state that the state machine takes, while the index and the
   * token stay as they were at joining.
   */
  lobbyEpoch: number;
  playerIndex: number;
  resumeToken: string;
}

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

export function encodeLobbyClientMessage(message: NetplayLobbyClientMessage): string {
  return JSON.stringify(message);
}

/** Looks at the type alone. */
export function decodeLobbyServerMessage(text: string): NetplayLobbyServerMessage {
  // Text that is not JSON throws from the parser itself. The ?. below lets null reach the error
  // for a missing type instead of failing on the property read; numbers and arrays end there too.
  const message = JSON.parse(text);
  if (typeof message?.type !== "string") {
    throw new Error("Lobby server message is missing a type.");
  }
  // Own keys only: a type such as "toString" would be found on the prototype with a plain lookup
  // and pass as known.
  if (!Object.hasOwn(lobbyServerMessages, message.type)) {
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
  // An empty list passes, and the entries are not looked at. An object in place of the list is
  // refused, so callers can iterate over the result.
  if (!Array.isArray(message.lobbies)) {
    throw new Error("Public lobby directory snapshot is missing lobbies.");
  }
  return message;
}

export const LobbyMessageCodec = {
  decode: decodeLobbyServerMessage,
  encode: encodeLobbyClientMessage,
};
