import { decodeServerMessage, type NetplayServerMessage } from "@retrovane/netplay-sdk";
import type { NetplayRoom } from "@retrovane/shared/netplay";
import * as v from "valibot";

const count = v.pipe(v.number(), v.safeInteger(), v.minValue(0));
const nullableCount = v.nullish(count);
/** Two years of play; where numbers end, a game that counts on would never stop. */
const frameNumber = v.pipe(count, v.maxValue(2 ** 32));

const pause = v.looseObject({
  holders: v.array(v.looseObject({ playerIndex: count, reason: v.string() })),
  pauseAtFrame: count,
  pausedAtFrame: nullableCount,
  sequence: count,
  state: v.string(),
});

const room = v.looseObject({
  eventSeq: count,
  frameClock: v.looseObject({
    canonicalFrame: count,
    nextReleaseFrame: count,
    releasedFrame: nullableCount,
  }),
  inviteCode: v.string(),
  maxPlayers: count,
  pause: v.nullish(pause),
  players: v.array(
    v.looseObject({
      displayNumber: count,
      occupied: v.boolean(),
      playerIndex: count,
      role: v.string(),
      status: v.string(),
    }),
  ),
  roomEpoch: count,
  roomId: v.string(),
  session: v.looseObject({
    controller: v.looseObject({}),
    core: v.looseObject({ coreId: v.string(), stateFormat: v.nullish(v.string()) }),
    game: v.looseObject({ romSha256: v.string(), systemId: v.string(), title: v.string() }),
  }),
  sessionEpoch: count,
  status: v.picklist([
    "waitingForGuest",
    "checkingCompatibility",
    "syncingState",
    "ready",
    "playing",
    "paused",
    "recovering",
    "closed",
  ]),
  voice: v.nullish(v.looseObject({ status: v.string(), statusDetail: v.nullish(v.string()) })),
});

const epochs = { roomEpoch: count, sessionEpoch: count };
const event = { ...epochs, eventSeq: count };
const manifest = v.looseObject({
  repairFrame: frameNumber,
  sha256: v.string(),
  snapshotId: v.string(),
  totalBytes: count,
});
const grant = v.looseObject({
  chunkCount: count,
  chunkSizeBytes: count,
  manifest,
  relayUrl: v.string(),
  role: v.picklist(["upload", "download"]),
  token: v.string(),
  transferId: v.string(),
});
/** Long, so their values aren't looked at one by one. */
const bytes = v.custom<number[]>(Array.isArray);
const voiceGrant = v.looseObject({
  expiresAt: v.string(),
  serverUrl: v.string(),
  token: v.string(),
});

/** What this installation reads of each message. */
const schemas: Record<NetplayServerMessage["type"], v.GenericSchema> = {
  compatibilityRequested: v.looseObject({ room }),
  error: v.looseObject({ message: v.string() }),
  heartbeatAck: v.looseObject(event),
  inputDelayChanged: v.looseObject({ room }),
  inputFrame: v.looseObject({
    ...epochs,
    input: v.looseObject({ frame: count, payload: bytes, playerIndex: count }),
  }),
  linkCablePacket: v.unknown(),
  playerExited: v.looseObject({ playerIndex: count, room }),
  playerReconnected: v.looseObject({ room }),
  pong: v.unknown(),
  recoveryResyncRequired: v.looseObject({ ...event, room }),
  recoveryStarted: v.looseObject({ room }),
  roomJoined: v.looseObject({
    ...epochs,
    inputSocketToken: v.string(),
    resumeToken: v.string(),
    room,
    voice: v.nullish(voiceGrant),
    yourPlayerIndex: count,
  }),
  roomStateChanged: v.looseObject({ room }),
  serverFrame: v.looseObject({
    frame: v.looseObject({ ...epochs, canonicalFrame: count, frame: count }),
  }),
  sessionPauseScheduled: v.looseObject({ pause, room }),
  sessionPauseUpdated: v.looseObject({ pause, room }),
  sessionResumeScheduled: v.looseObject({ resumeAtFrame: frameNumber, room, sequence: count }),
  snapshotChunk: v.looseObject({
    ...epochs,
    chunk: v.looseObject({
      bytes,
      index: v.number(),
      repairFrame: frameNumber,
      snapshotId: v.string(),
    }),
  }),
  snapshotComplete: v.looseObject({ ...epochs, manifest }),
  snapshotFileRelayDownloadReady: v.looseObject({ ...epochs, grant }),
  snapshotFileRelayUploadGranted: v.looseObject({ ...epochs, grant }),
  startSession: v.looseObject({ room, startFrame: frameNumber }),
  stateHashMismatch: v.looseObject({
    ...event,
    mismatch: v.looseObject({ repairFrame: v.optional(frameNumber) }),
    room,
  }),
  voiceTokenRefreshed: v.looseObject({ ...event, voice: voiceGrant }),
};

export function readServerMessage(text: string): NetplayServerMessage {
  const message = decodeServerMessage(text);
  assertReadable(schemas[message.type], message);
  return message;
}

export function assertReadableRoom(value: unknown): asserts value is NetplayRoom {
  assertReadable(room, value);
}

function assertReadable(schema: v.GenericSchema, value: unknown): void {
  const [issue] = v.safeParse(schema, value, { abortEarly: true }).issues ?? [];
  if (!issue) return;
  console.warn(`[retrovane-netplay] Unreadable from the relay: ${v.getDotPath(issue)}`);
  throw new Error("The multiplayer service sent something that can't be read.");
}
