/*
 * Describes with valibot the fields that each event from the runner must carry, keyed by event
 * name. The record type demands a schema for every `RunnerEventName`, so an event added to the
 * shared types doesn't compile until it has one here. `looseObject` lets fields pass that aren't
 * listed, so a runner may send more than the host reads.
 */
import type { RunnerEventName } from "@retrovane/shared/emulation";
import {
  array,
  type GenericSchema,
  looseObject,
  nullish,
  number,
  picklist,
  string,
  unknown,
} from "valibot";

/**
 * An event that carries a session fails as a whole when one of these fields is absent or
 * `runState` is neither "running" nor "paused".
 */
const session = looseObject({
  coreId: string(),
  gameId: string(),
  platformId: string(),
  runState: picklist(["running", "paused"]),
  sessionId: string(),
  title: string(),
});
/**
 * For events that only name their session by id, such as a netplay stall.
 */
const ofSession = looseObject({ sessionId: string() });
/**
 * For events that carry the whole session, nested under `session`.
 */
const withSession = looseObject({ session });

/** What the host reads of each event. */
export const runnerEventSchemas: Record<RunnerEventName, GenericSchema> = {
  commandFailed: looseObject({ commandName: string(), message: string(), requestId: string() }),
  commandSucceeded: looseObject({ requestId: string() }),
  emulationPaused: withSession,
  emulationResumed: withSession,
  error: looseObject({ code: string(), message: string() }),
  frameReady: looseObject({
    dataUrl: string(),
    frameIndex: number(),
    height: number(),
    sessionId: string(),
    width: number(),
  }),
  netplayLocalInputFrame: looseObject({
    input: looseObject({ frame: number() }),
    sessionId: string(),
  }),
  netplayResumed: ofSession,
  netplaySessionPauseReached: looseObject({
    pausedAtFrame: number(),
    sequence: number(),
    sessionId: string(),
  }),
  netplayStalled: ofSession,
  netplayStateHash: looseObject({ frame: number(), sessionId: string(), sha256: string() }),
  playbackSpeedChanged: looseObject({ playbackSpeedRatio: number(), session }),
  pong: unknown(),
  rawFrameStreamReady: looseObject({
    host: string(),
    port: number(),
    protocolVersion: number(),
    sessionId: string(),
    token: string(),
  }),
  romClosed: looseObject({ sessionId: nullish(string()) }),
  romLoaded: looseObject({ romSizeBytes: number(), session }),
  runnerReady: looseObject({
    protocolVersion: number(),
    runnerName: string(),
    supportedPlatformIds: array(string()),
  }),
  saveStateLoaded: looseObject({ session, slotId: string() }),
  saveStateWritten: looseObject({ slotId: string() }),
  screenshotCaptured: looseObject({ screenshotFilePath: string() }),
};
