import type { NetplayInputFrame, NetplayStateFormat } from "@retrovane/shared/netplay";
import type { CoreId, PlatformId } from "@retrovane/shared/platform";
import * as v from "valibot";
import type { NetplayServerFrame } from "./input-channel.ts";
import { netplayRoomSchema as room, roomPause } from "./room-schema.ts";
import { type AnyMessage, count, record, recordOf, unchecked } from "./schema.ts";
import { roomVoiceGrant } from "./voice-schema.ts";

export type { NetplayInputFrame };

/** Of the room, and of the play session inside it. Both are 0 until they are known. */
export interface NetplayEpochs {
  roomEpoch: number;
  sessionEpoch: number;
}

/** Gives a player's own place in a room back. */
export interface NetplayReconnectTicket {
  playerIndex: number;
  resumeToken: string;
  roomEpoch: number;
}

export const maxNetplaySnapshotChunkBytes = 256 * 1024;

const epochs = { roomEpoch: count, sessionEpoch: count };
/** `eventSeq` rises with every event of a pair of epochs. */
const event = { ...epochs, eventSeq: count };
/** Two years of play; where numbers end, a game that counts on would never stop. */
const frameNumber = v.pipe(count, v.maxValue(2 ** 32));
/** Long, so their values aren't looked at one by one. */
const bytes = v.custom<number[]>(Array.isArray);

const snapshotChunk = record({
  /** Each value is one byte; at most `maxNetplaySnapshotChunkBytes`. */
  bytes,
  index: v.number(),
  repairFrame: frameNumber,
  snapshotId: v.string(),
});

const snapshotManifest = record({
  /** The frame that the state represents. */
  repairFrame: frameNumber,
  sha256: v.string(),
  snapshotId: v.string(),
  totalBytes: count,
});

const snapshotFileRelayGrant = record({
  chunkCount: count,
  chunkSizeBytes: count,
  manifest: snapshotManifest,
  relayUrl: v.string(),
  role: v.picklist(["upload", "download"]),
  token: v.string(),
  transferId: v.string(),
});

const relayError = record({
  code: unchecked<string>(),
  /** Shown to the user. */
  message: v.string(),
});

const stateHashMismatch = record({
  /** From where the host repairs the state. */
  repairFrame: v.optional(frameNumber),
});

export type NetplayRelayError = v.InferOutput<typeof relayError>;
export type NetplaySnapshotChunk = v.InferOutput<typeof snapshotChunk>;
export type NetplaySnapshotManifest = v.InferOutput<typeof snapshotManifest>;
export type NetplaySnapshotFileRelayGrant = v.InferOutput<typeof snapshotFileRelayGrant>;
export type NetplayStateHashMismatch = v.InferOutput<typeof stateHashMismatch>;

/** What the relay sends to a player in a room: the members of each message. */
export const roomServerMessages = {
  compatibilityRequested: record({ room }),
  error: relayError,
  heartbeatAck: record(event),
  inputDelayChanged: record({ room }),
  inputFrame: record({
    ...epochs,
    input: recordOf<NetplayInputFrame>({ frame: count, payload: bytes, playerIndex: count }),
  }),
  linkCablePacket: record({}),
  playerExited: record({
    playerIndex: count,
    room,
    roomEpoch: unchecked<number>(),
    sessionEpoch: unchecked<number>(),
  }),
  playerReconnected: record({ room }),
  pong: record({}),
  recoveryResyncRequired: record({ ...event, room }),
  recoveryStarted: record({ room }),
  roomJoined: record({
    ...epochs,
    inputSocketToken: v.string(),
    resumeToken: v.string(),
    room,
    voice: v.nullish(roomVoiceGrant),
    yourPlayerIndex: count,
  }),
  roomStateChanged: record({ room }),
  serverFrame: record({
    frame: recordOf<NetplayServerFrame>({ ...epochs, canonicalFrame: count, frame: count }),
  }),
  sessionPauseScheduled: record({ pause: roomPause, room }),
  sessionPauseUpdated: record({ pause: roomPause, room }),
  sessionResumeScheduled: record({ resumeAtFrame: frameNumber, room, sequence: count }),
  snapshotChunk: record({ ...epochs, chunk: snapshotChunk }),
  snapshotComplete: record({ ...epochs, manifest: snapshotManifest }),
  snapshotFileRelayDownloadReady: record({ ...epochs, grant: snapshotFileRelayGrant }),
  snapshotFileRelayUploadGranted: record({ ...epochs, grant: snapshotFileRelayGrant }),
  startSession: record({ room, startFrame: frameNumber }),
  stateHashMismatch: record({ ...event, mismatch: stateHashMismatch, room }),
  voiceTokenRefreshed: record({ ...event, voice: roomVoiceGrant }),
};

export type NetplayServerMessage = AnyMessage<typeof roomServerMessages>;

export type ServerMessageOf<Type extends NetplayServerMessage["type"]> = Extract<
  NetplayServerMessage,
  { type: Type }
>;

export type NetplayRoomJoinedMessage = ServerMessageOf<"roomJoined">;
export type NetplayResyncMessage = ServerMessageOf<"recoveryResyncRequired" | "stateHashMismatch">;
export type NetplayHeartbeatAckMessage = ServerMessageOf<"heartbeatAck">;
export type NetplayVoiceTokenRefreshedMessage = ServerMessageOf<"voiceTokenRefreshed">;

/** The counters count since the previous report. */
export interface NetplayNetworkReport {
  audioUnderruns: number;
  catchUpFrames: number;
  jitterMs: number | null;
  lateInputFrames: number;
  predictionFrames: number | null;
  roundTripMs: number | null;
  stallCount: number;
}

export interface NetplayStateHashReport {
  frame: number;
  sha256: string;
}

/** What both players must have in common, each as its own digest or name. */
export interface NetplayCompatibilityFingerprint {
  cheatsHash: string;
  contentHash: string;
  coreBuild: string;
  coreId: CoreId;
  desktopVersion: string;
  protocolVersion: number;
  saveDataMode: "netplay";
  settingsHash: string;
  stateFormat: NetplayStateFormat;
  systemDataHash: string | null;
  systemId: PlatformId;
}

export type NetplayHeartbeatRuntimeState =
  | "connected"
  | "checkingCompatibility"
  | "syncing"
  | "ready"
  | "playing"
  | "paused"
  | "reconnecting"
  | "disconnected";

/** What a player says in a room; input frames go as binary batches instead. */
export type NetplayRoomMessage =
  | {
      latestEventSeq: number;
      localFrame: number | null;
      network: NetplayNetworkReport | null;
      runtimeState: NetplayHeartbeatRuntimeState;
      type: "heartbeat";
    }
  | { fingerprint: NetplayCompatibilityFingerprint; type: "setCompatibilityFingerprint" }
  | { network: NetplayNetworkReport; type: "ready" }
  | { chunk: NetplaySnapshotChunk; type: "snapshotChunk" }
  | { manifest: NetplaySnapshotManifest; type: "snapshotComplete" | "snapshotFileRelayRequested" }
  | {
      manifest: NetplaySnapshotManifest;
      transferId: string;
      type: "snapshotFileRelayUploadComplete";
    }
  | { pausedAtFrame: number; sequence: number; type: "sessionPauseReached" }
  | { report: NetplayStateHashReport; type: "stateHash" }
  | { localFrame: number; reason: string; requestId: string; type: "requestSessionPause" }
  | { reason: string; requestId: string; sequence: number; type: "requestSessionResume" }
  | { reason: string; type: "playerExited" };

/** As it is sent to the relay. */
export type NetplayClientMessage = NetplayEpochs & NetplayRoomMessage;

export function encodeClientMessage(message: NetplayClientMessage): string {
  return JSON.stringify(message);
}

/** Looks at the type alone. */
export function decodeServerMessage(text: string): NetplayServerMessage {
  const message = JSON.parse(text);
  if (typeof message?.type !== "string") {
    throw new Error("Netplay server message is missing a type.");
  }
  if (!Object.hasOwn(roomServerMessages, message.type)) {
    throw new Error(`Unknown netplay server message type: ${message.type}`);
  }
  return message;
}

export const NetplayMessageCodec = { decode: decodeServerMessage, encode: encodeClientMessage };
