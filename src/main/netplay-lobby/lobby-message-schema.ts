/*
 * Checks at run time that what the relay sends has the shape the rest of the program expects.
 * Socket text is decoded first, then tested against the schema its `type` selects, and comes back
 * unchanged or ends in an error. Answers from outside the socket are passed on or refused whole,
 * while the public list loses just its malformed entries. The schemas are loose: unknown keys are
 * accepted and stay on the value, and a status may be any string, so code that reads one must cope
 * with values it doesn't know.
 */
import { decodeLobbyServerMessage, type NetplayLobbyServerMessage } from "@retrovane/netplay-sdk";
import type { NetplayPublicLobbySummary } from "@retrovane/shared/netplay";
import * as v from "valibot";

/** All of it is kept for each of the last lines, and goes to the page with each change. */
export const longestChatBody = 10_000;

/**
 * Passes whole numbers from 0 to 2^53 - 1; -1, 1.5 and NaN fail.
 */
const count = v.pipe(v.number(), v.safeInteger(), v.minValue(0));
/**
 * Missing, undefined and null all pass, but a value of another type fails.
 */
const optionalText = v.nullish(v.string());
const event = { eventSeq: count, lobbyEpoch: count };

const game = v.looseObject({
  contentSha256: optionalText,
  coreId: v.string(),
  romSizeBytes: v.nullish(count),
  startStateLabel: optionalText,
  systemId: v.string(),
  title: v.string(),
});

/**
 * One malformed player or readiness entry fails the whole lobby, and with it the message that
 * carries it.
 */
const lobby = v.looseObject({
  capabilities: v.looseObject({}),
  gameReadiness: v.nullish(
    v.array(
      v.looseObject({
        detail: optionalText,
        playerIndex: count,
        proposalId: v.string(),
        status: v.string(),
      }),
    ),
  ),
  inviteCode: v.string(),
  lobbyId: v.string(),
  pendingLaunch: v.nullish(
    v.looseObject({ proposalId: v.string(), roomInviteCode: optionalText, status: v.string() }),
  ),
  players: v.array(
    v.looseObject({
      capabilities: v.looseObject({}),
      color: v.string(),
      connected: v.boolean(),
      displayName: optionalText,
      occupied: v.boolean(),
      playerIndex: count,
      role: v.string(),
      status: v.string(),
    }),
  ),
  selectedGame: v.nullish(v.looseObject({ game, proposalId: v.string() })),
  status: v.string(),
  voice: v.nullish(v.looseObject({ status: v.string(), statusDetail: optionalText })),
});

const voiceGrant = v.looseObject({ serverUrl: v.string(), token: v.string() });

const romTransfer = v.looseObject({
  grant: v.looseObject({
    chunkCount: count,
    chunkSizeBytes: count,
    proposalId: v.string(),
    relayUrl: v.string(),
    sha256: v.string(),
    sizeBytes: count,
    token: v.string(),
    transferId: v.string(),
  }),
});

/**
 * As the record is keyed by the message union, a type added there doesn't compile until it has a
 * schema here.
 */
const schemas: Record<NetplayLobbyServerMessage["type"], v.GenericSchema> = {
  chatMessage: v.looseObject({
    message: v.looseObject({
      body: v.pipe(v.string(), v.maxLength(longestChatBody)),
      messageId: v.string(),
      playerIndex: count,
      sentAtMs: v.number(),
    }),
  }),
  error: v.looseObject({ code: v.string(), message: v.string() }),
  lobbyClosed: v.looseObject({ ...event, lobby: v.nullable(lobby), reason: v.string() }),
  lobbyJoined: v.looseObject({
    ...event,
    lobby,
    resumeToken: v.string(),
    voice: v.nullish(voiceGrant),
    yourPlayerIndex: count,
  }),
  lobbyStateChanged: v.looseObject({ ...event, lobby }),
  pong: v.looseObject({}),
  romTransferDownloadReady: romTransfer,
  romTransferUploadGranted: romTransfer,
  voiceTokenRefreshed: v.looseObject({ ...event, voice: voiceGrant }),
};

/** Lets nothing through that the page or the back end could stumble over. */
export function readLobbyServerMessage(text: string): NetplayLobbyServerMessage {
  // Decoding has to come first, since the schema is looked up by the decoded `type`.
  const message = decodeLobbyServerMessage(text);
  if (v.is(schemas[message.type], message)) return message;
  throw new Error("The lobby sent something that can't be understood.");
}

const publicLobby = v.looseObject({
  createdAtMs: v.number(),
  hostedBy: v.string(),
  inviteCode: v.string(),
  lobbyId: v.string(),
  maxPlayers: count,
  openSlots: count,
  playerCount: count,
  selectedGame: v.nullish(v.looseObject({ systemId: v.string(), title: v.string() })),
  status: v.string(),
});

/**
 * Of three summaries with one lacking its `title`, two are kept in their order. Anything but an
 * array gives an empty list and no error.
 */
export function keepWholeSummaries(lobbies: unknown): NetplayPublicLobbySummary[] {
  const isWhole = (summary: unknown): summary is NetplayPublicLobbySummary =>
    v.is(publicLobby, summary);
  return Array.isArray(lobbies) ? lobbies.filter(isWhole) : [];
}

const lobbyAnswer = v.looseObject({ lobby });

/** For what the relay answers outside of the socket. */
export function requireLobbyAnswer<Answer>(answer: Answer): Answer {
  // `v.is` only tests, so the caller gets the very object it passed in, with its own type.
  if (v.is(lobbyAnswer, answer)) return answer;
  throw new Error("The netplay relay returned an unexpected response.");
}
