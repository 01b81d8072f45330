/*
 * Describes the messages that a client may send in a netplay room and derives their TypeScript
 * type from the same schemas. The type field picks the one schema that a message has to fit, and
 * an unknown type fails. Fields beyond those listed are dropped, not refused.
 */
import { maxNetplaySnapshotChunkBytes } from "@retrovane/netplay-sdk";
import * as v from "valibot";

/**
 * Whole numbers from 0 up to the largest that JavaScript holds exactly; -1 and 1.5 both fail.
 */
const count = v.pipe(v.number(), v.safeInteger(), v.minValue(0));
const sha256 = v.pipe(v.string(), v.regex(/^[0-9a-f]{64}$/));
/**
 * Spread into each message below, so none is accepted without both epochs.
 */
const epochs = { roomEpoch: count, sessionEpoch: count };
const manifest = v.object({
  repairFrame: count,
  sha256,
  snapshotId: v.string(),
  totalBytes: count,
});
/**
 * The limit comes from the netplay SDK. A list of exactly that length passes, and so does an empty
 * one.
 */
const bytes = v.custom<number[]>(
  (value) => Array.isArray(value) && value.length <= maxNetplaySnapshotChunkBytes,
  "The piece is no list of bytes, or too large.",
);

/** What the relay reads of a room's messages. */
export const roomClientMessage = v.variant("type", [
  v.object({ ...epochs, runtimeState: v.string(), type: v.literal("heartbeat") }),
  v.object({
    ...epochs,
    fingerprint: v.record(v.string(), v.nullable(v.union([v.string(), v.number()]))),
    type: v.literal("setCompatibilityFingerprint"),
  }),
  v.object({ ...epochs, type: v.literal("ready") }),
  v.object({
    ...epochs,
    chunk: v.object({ bytes, index: count, repairFrame: count, snapshotId: v.string() }),
    type: v.literal("snapshotChunk"),
  }),
  v.object({ ...epochs, manifest, type: v.literal("snapshotComplete") }),
  v.object({ ...epochs, manifest, type: v.literal("snapshotFileRelayRequested") }),
  v.object({
    ...epochs,
    transferId: v.string(),
    type: v.literal("snapshotFileRelayUploadComplete"),
  }),
  v.object({
    ...epochs,
    pausedAtFrame: count,
    sequence: count,
    type: v.literal("sessionPauseReached"),
  }),
  v.object({ ...epochs, report: v.object({ frame: count, sha256 }), type: v.literal("stateHash") }),
  v.object({ ...epochs, reason: v.string(), type: v.literal("requestSessionPause") }),
  v.object({ ...epochs, sequence: count, type: v.literal("requestSessionResume") }),
  v.object({ ...epochs, type: v.literal("playerExited") }),
]);

/**
 * A union told apart by type, so checking that field narrows a message to its own fields.
 */
export type RoomClientMessage = v.InferOutput<typeof roomClientMessage>;
