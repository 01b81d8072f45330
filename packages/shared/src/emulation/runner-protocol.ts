/*
 * Types the messages between the back end and the runner. One map pairs each command's payload
 * with its result, another gives each event's payload, and the names and envelopes are derived
 * from these maps, so a new message is added there. A command carries a `requestId`, which
 * `commandSucceeded` or `commandFailed` repeats to tie the reply to it; three frequent commands go
 * unanswered.
 */
import type { CheatSet } from "../cheats/index.ts";
import type { RomSourceDescriptor } from "../library/index.ts";
import type { NetplayInputFrame } from "../netplay/index.ts";
import type { CoreId, PlatformId } from "../platform/index.ts";
import type {
  DesktopAppSettingsSnapshot,
  DesktopAudioVideoSettingsSnapshot,
  DesktopCoreGraphicsProfile,
  DesktopHardwareRenderFrameRateLimit,
  DesktopVideoPerformanceMode,
} from "../settings/index.ts";
import type { ClipCaptureStatusSnapshot, GStreamerRuntimeDescriptor } from "./clips.ts";
import type { PngFramePayload } from "./frames.ts";
import type { SetInputStatePayload } from "./input-state.ts";
import type { RunnerActiveSession } from "./runner-status.ts";
import type { SaveDataMode } from "./save-states.ts";

/**
 * `initializeRunner`, `runnerReady` and `rawFrameStreamReady` each carry a protocol version.
 */
export const runnerProtocolVersion = 1;

/** How long a runner that is to end may take to finish what it saves. */
export const longestRunnerFarewellMs = 10_000;
/** After that, whoever still finds it running ends it by force. */
export const longestWaitForRunnerEndMs = longestRunnerFarewellMs + 2000;

/**
 * Both are picked out of the settings' own types, so a change there reaches the protocol without a
 * second edit.
 */
type AudioSettings = DesktopAudioVideoSettingsSnapshot["audio"];
type ClipSettings = DesktopAppSettingsSnapshot["clips"];

export interface SessionRequest {
  sessionId: string;
}

/** In letters: of a longer text the page says only that the game didn't start. */
export const longestLaunchFailure = 240;

/** What the page asks for; the launch completes it to a `RunnerLoadRomPayload`. */
export interface LoadRomPayload {
  controllerDeviceId?: string | null;
  coreGraphicsProfile?: DesktopCoreGraphicsProfile | null;
  coreId: CoreId;
  gameId: string;
  platformId: PlatformId;
  source: RomSourceDescriptor;
  title: string;
}

export interface ClipRecordingSettings {
  cacheDirectoryPath: string;
  /**
   * Null without a usable runtime.
   */
  gstreamerRuntime: GStreamerRuntimeDescriptor | null;
  quality: ClipSettings["quality"];
  replayBufferEnabled: boolean;
  replayLengthSeconds: ClipSettings["replayLengthSeconds"];
}

/**
 * Makes `coreGraphicsProfile` required and no longer nullable, so whoever completes a
 * `LoadRomPayload` must have settled on one.
 */
export interface RunnerLoadRomPayload extends LoadRomPayload {
  audioRuntimeMode?: "netplay";
  audioSettings: AudioSettings;
  clipRecordingSettings: ClipRecordingSettings;
  coreGraphicsProfile: DesktopCoreGraphicsProfile;
  hardwareRenderFrameRateLimit: DesktopHardwareRenderFrameRateLimit;
  netplayPlayerIndex?: number;
  netplaySessionKey?: string;
  playbackSpeedRatio: number;
  runtimeDirectoryPaths: { saveDirectoryPath: string; systemDirectoryPath: string };
  saveDataMode?: SaveDataMode;
  startPaused?: boolean;
  videoPerformanceMode: DesktopVideoPerformanceMode;
}

/** A pad as the runner's system names it. */
export interface NativeController {
  batteryLabel: string | null;
  hardwareId: string;
  isConnected: boolean;
  name: string;
  nativeId: string;
  productId: string | null;
  transport: "bluetooth" | "unknown" | "usb" | "virtual";
  uuid: string | null;
  vendorId: string | null;
}

/**
 * `error` and `providerAvailable` stand beside the list, so that no pads can be told from pads
 * that couldn't be read.
 */
export interface NativeControllerMetadataSnapshot {
  controllers: NativeController[];
  error: string | null;
  provider: string;
  providerAvailable: boolean;
}

export interface DiscImage {
  imageIndex: number;
  label: string;
  path: string;
}

/**
 * Answers both `getDiscControl` and `setDiscImage`, so a change of disc needs no second query.
 */
export interface DiscControlSnapshot {
  currentImageIndex: number;
  ejected: boolean;
  images: DiscImage[];
  supported: boolean;
}

export interface ClipRecordingResult {
  durationSeconds: number;
}

/**
 * Adds two times to those that the page may have sent, all in epoch milliseconds, so a delay can
 * be split by stage. Sampled at 1000, received at 1004 and forwarded at 1005 means 4 ms on the way
 * and 1 ms in between.
 */
export interface RunnerInputStatePayload extends SetInputStatePayload {
  mainForwardedAtEpochMs: number;
  mainReceivedAtEpochMs: number;
}

/**
 * `startClipRecording` takes no paths: they come with the command that stops the recording or
 * saves the replay.
 */
interface ClipTarget extends SessionRequest {
  outputFilePath: string;
  thumbnailFilePath: string;
}

/** Every command that the back end writes to the runner, with its payload and its reply's result. */
export interface RunnerCommands {
  captureScreenshot: {
    payload: SessionRequest & { screenshotFilePath: string };
    result: undefined;
  };
  closeRom: { payload: SessionRequest; result: undefined };
  getClipRecordingStatus: { payload: EmptyPayload; result: ClipCaptureStatusSnapshot };
  getControllerMetadata: { payload: EmptyPayload; result: NativeControllerMetadataSnapshot };
  getDiscControl: { payload: SessionRequest; result: DiscControlSnapshot };
  initializeRunner: { payload: { protocolVersion: number }; result: undefined };
  loadRom: { payload: RunnerLoadRomPayload; result: undefined };
  loadState: {
    payload: SessionRequest & { slotId: string; stateFilePath: string };
    result: undefined;
  };
  pause: { payload: SessionRequest; result: undefined };
  pingRunner: { payload: { issuedAt: string }; result: undefined };
  resume: { payload: SessionRequest; result: undefined };
  saveNetplayStateFrame: {
    payload: SessionRequest & { frame: number; stateFilePath: string };
    result: undefined;
  };
  saveReplayClip: {
    payload: ClipTarget & { replayLengthSeconds: number };
    result: ClipRecordingResult;
  };
  saveState: {
    payload: SessionRequest & { previewFilePath: string; slotId: string; stateFilePath: string };
    result: undefined;
  };
  /**
   * `netplaySessionPauseReached` repeats the `sequence`, which ties it to this request, and
   * reports the frame of the pause in a field of its own.
   */
  scheduleNetplayPause: {
    payload: SessionRequest & { pauseAtFrame: number; sequence: number };
    result: undefined;
  };
  setAudioMuted: { payload: SetAudioMutedPayload; result: undefined };
  /**
   * The session may be null here, unlike in a `SessionRequest`, so the command can be formed
   * without one.
   */
  setAudioSettings: {
    payload: { audioSettings: AudioSettings; sessionId: string | null };
    result: undefined;
  };
  setDiscImage: { payload: SessionRequest & { imageIndex: number }; result: DiscControlSnapshot };
  setHardwareRenderFrameRateLimit: {
    payload: {
      hardwareRenderFrameRateLimit: DesktopHardwareRenderFrameRateLimit;
      sessionId: string | null;
    };
    result: undefined;
  };
  setInputState: { payload: RunnerInputStatePayload; result: undefined };
  setPlaybackSpeed: {
    payload: { playbackSpeedRatio: number; sessionId: string | null };
    result: undefined;
  };
  setVideoPerformanceMode: {
    payload: { performanceMode: DesktopVideoPerformanceMode; sessionId: string | null };
    result: undefined;
  };
  startClipRecording: { payload: SessionRequest; result: undefined };
  startNetplayMode: {
    payload: SessionRequest & {
      inputDelayFrames: number;
      localPlayerIndex: number;
      playerCount: number;
      startFrame: number;
    };
    result: undefined;
  };
  stopClipRecording: { payload: ClipTarget; result: ClipRecordingResult };
  stopNetplayMode: { payload: SessionRequest; result: undefined };
  submitNetplayInputFrame: {
    payload: SessionRequest & { input: NetplayInputFrame };
    result: undefined;
  };
  syncCheats: { payload: SessionRequest & { cheatSets: CheatSet[] }; result: undefined };
  updateNetplayServerFrame: {
    payload: SessionRequest & { canonicalFrame: number; frame: number };
    result: undefined;
  };
}

/**
 * An object without keys: a property would need a value of type never, which doesn't exist.
 */
export type EmptyPayload = Record<string, never>;

export interface SetAudioMutedPayload {
  muted: boolean;
  sessionId: string | null;
}

export type RunnerCommandName = keyof RunnerCommands;

/** Sent with every move of a player or every frame: nobody waits for a reply, and none is sent. */
export const unansweredRunnerCommandNames = [
  "setInputState",
  "submitNetplayInputFrame",
  "updateNetplayServerFrame",
] as const satisfies readonly RunnerCommandName[];
/**
 * A union of just the three names: `as const` keeps them literal, and `satisfies` rejects one that
 * is no command without widening the rest.
 */
export type UnansweredRunnerCommandName = (typeof unansweredRunnerCommandNames)[number];

/**
 * With one literal name, the payload is exactly that command's. With the default, name and payload
 * are two separate unions, so checking `name` doesn't narrow `payload`.
 */
export interface RunnerCommandEnvelope<Name extends RunnerCommandName = RunnerCommandName> {
  name: Name;
  payload: RunnerCommands[Name]["payload"];
  requestId: string;
}

/** Where the runner serves its frames; the client sends the token back as its first line. */
export interface RawFrameStreamReadyPayload {
  host: string;
  port: number;
  protocolVersion: number;
  sessionId: string;
  token: string;
}

/** Every message that the runner writes, by name. */
export interface RunnerEvents {
  commandFailed: {
    /**
     * A plain string, so it may also be a name that `RunnerCommands` doesn't have.
     */
    commandName: string;
    diagnosticMessage?: string | null;
    message: string;
    requestId: string;
  };
  /**
   * One event serves all answered commands, so `result` is unknown here. Its type follows from the
   * command that was sent with this `requestId`.
   */
  commandSucceeded: { requestId: string; result?: unknown };
  emulationPaused: { session: RunnerActiveSession };
  emulationResumed: { session: RunnerActiveSession };
  error: { code: string; message: string };
  /**
   * Only PNG frames come as events; raw ones have the stream that `rawFrameStreamReady` announces.
   */
  frameReady: Omit<PngFramePayload, "transport">;
  netplayLocalInputFrame: SessionRequest & { input: NetplayInputFrame };
  netplayResumed: SessionRequest;
  netplaySessionPauseReached: SessionRequest & { pausedAtFrame: number; sequence: number };
  netplayStalled: SessionRequest;
  netplayStateHash: SessionRequest & { frame: number; sha256: string };
  playbackSpeedChanged: { playbackSpeedRatio: number; session: RunnerActiveSession };
  pong: EmptyPayload;
  rawFrameStreamReady: RawFrameStreamReadyPayload;
  romClosed: { sessionId?: string | null };
  romLoaded: { romSizeBytes: number; session: RunnerActiveSession };
  runnerReady: { protocolVersion: number; runnerName: string; supportedPlatformIds: PlatformId[] };
  saveStateLoaded: { session: RunnerActiveSession; slotId: string };
  saveStateWritten: { slotId: string };
  screenshotCaptured: { screenshotFilePath: string };
}

export type RunnerEventName = keyof RunnerEvents;

/**
 * Builds one envelope for each name, then joins them into a union by indexing with all names.
 * Checking `name` therefore narrows `payload`: for "saveStateWritten" it has a `slotId`, for
 * "pong" it is empty.
 */
export type RunnerEventEnvelope = {
  [Name in RunnerEventName]: { name: Name; payload: RunnerEvents[Name] };
}[RunnerEventName];
