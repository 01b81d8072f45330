import type {
  NetplayInputFrame,
  NetplayRoom,
  NetplayRoomPause,
  NetplayStateFormat,
  NetplayVoiceGrant,
} from "@retrovane/shared/netplay";
import type { CoreId, PlatformId } from "@retrovane/shared/platform";
import type { NetplayServerFrame } from "./input-channel.ts";

export type { NetplayInputFrame };

/** Of the room, and of the play session inside it. Both are 0 until they are known. */
export interface NetplayEpochs {
  roomEpoch: number;
  sessionEpoch: number;
}

interface NetplayEvent extends NetplayEpochs {
  /** Rises with every event of a pair of epochs. */
  eventSeq: number;
}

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

export interface NetplayStateHashMismatch {
  /** From where the host repairs the state. */
  repairFrame?: number;
}

export const maxNetplaySnapshotChunkBytes = 256 * 1024;

export interface NetplaySnapshotChunk {
  /** Each value is one byte; at most `maxNetplaySnapshotChunkBytes`. */
  bytes: number[];
  index: number;
  repairFrame: number;
  snapshotId: string;
}

export interface NetplaySnapshotManifest {
  /** The frame that the state represents. */
  repairFrame: number;
  sha256: string;
  snapshotId: string;
  totalBytes: number;
}

export interface NetplaySnapshotFileRelayGrant {
  chunkCount: number;
  chunkSizeBytes: number;
  manifest: NetplaySnapshotManifest;
  relayUrl: string;
  role: "upload" | "download";
  token: string;
  transferId: string;
}

export interface NetplayRelayError {
  code: string;
  /** Shown to the user. */
  message: string;
}

/** Gives a player's own place in a room back. */
export interface NetplayReconnectTicket {
  playerIndex: number;
  resumeToken: string;
  roomEpoch: number;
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

interface RoomUpdate<Type extends string> {
  room: NetplayRoom;
  type: Type;
}

export type NetplayRoomJoinedMessage = RoomUpdate<"roomJoined"> &
  NetplayEpochs & {
    inputSocketToken: string;
    resumeToken: string;
    voice: NetplayVoiceGrant | null;
    yourPlayerIndex: number;
  };

export type NetplayResyncMessage =
  | (RoomUpdate<"recoveryResyncRequired"> & NetplayEvent)
  | (RoomUpdate<"stateHashMismatch"> & NetplayEvent & { mismatch: NetplayStateHashMismatch });

export type NetplayHeartbeatAckMessage = NetplayEvent & { type: "heartbeatAck" };

export type NetplayVoiceTokenRefreshedMessage = NetplayEvent & {
  type: "voiceTokenRefreshed";
  voice: NetplayVoiceGrant;
};

/** What the relay sends to a player in a room. */
export type NetplayServerMessage =
  | NetplayRoomJoinedMessage
  | RoomUpdate<"roomStateChanged">
  | RoomUpdate<"compatibilityRequested">
  | RoomUpdate<"recoveryStarted">
  | RoomUpdate<"playerReconnected">
  | (RoomUpdate<"playerExited"> & NetplayEpochs & { playerIndex: number })
  | RoomUpdate<"inputDelayChanged">
  | NetplayResyncMessage
  | (RoomUpdate<"startSession"> & { startFrame: number })
  | (RoomUpdate<"sessionPauseScheduled"> & { pause: NetplayRoomPause })
  | (RoomUpdate<"sessionPauseUpdated"> & { pause: NetplayRoomPause })
  | (RoomUpdate<"sessionResumeScheduled"> & { resumeAtFrame: number; sequence: number })
  | NetplayHeartbeatAckMessage
  | NetplayVoiceTokenRefreshedMessage
  | (NetplayEpochs & { input: NetplayInputFrame; type: "inputFrame" })
  | { frame: NetplayServerFrame; type: "serverFrame" }
  | (NetplayEpochs & { chunk: NetplaySnapshotChunk; type: "snapshotChunk" })
  | (NetplayEpochs & { manifest: NetplaySnapshotManifest; type: "snapshotComplete" })
  | (NetplayEpochs & {
      grant: NetplaySnapshotFileRelayGrant;
      type: "snapshotFileRelayUploadGranted" | "snapshotFileRelayDownloadReady";
    })
  | (NetplayRelayError & { type: "error" })
  | { type: "pong" }
  | { type: "linkCablePacket" };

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

const serverMessageTypes: Record<NetplayServerMessage["type"], true> = {
  compatibilityRequested: true,
  error: true,
  heartbeatAck: true,
  inputDelayChanged: true,
  inputFrame: true,
  linkCablePacket: true,
  playerExited: true,
  playerReconnected: true,
  pong: true,
  recoveryResyncRequired: true,
  recoveryStarted: true,
  roomJoined: true,
  roomStateChanged: true,
  serverFrame: true,
  sessionPauseScheduled: true,
  sessionPauseUpdated: true,
  sessionResumeScheduled: true,
  snapshotChunk: true,
  snapshotComplete: true,
  snapshotFileRelayDownloadReady: true,
  snapshotFileRelayUploadGranted: true,
  startSession: true,
  stateHashMismatch: true,
  voiceTokenRefreshed: true,
};

export function encodeClientMessage(message: NetplayClientMessage): string {
  return JSON.stringify(message);
}

/** Looks at the type alone. */
export function decodeServerMessage(text: string): NetplayServerMessage {
  const message = JSON.parse(text);
  if (typeof message?.type !== "string") {
    throw new Error("Netplay server message is missing a type.");
  }
  if (!Object.hasOwn(serverMessageTypes, message.type)) {
    throw new Error(`Unknown netplay server message type: ${message.type}`);
  }
  return message;
}

export const NetplayMessageCodec = { decode: decodeServerMessage, encode: encodeClientMessage };
