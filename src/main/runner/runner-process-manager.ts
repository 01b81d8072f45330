import type {
  ClipCaptureStatusSnapshot,
  ClipRecordingResult,
  DiscControlSnapshot,
  FrameReadyEventPayload,
  NativeControllerMetadataSnapshot,
  RunnerCommandName,
  RunnerCommands,
  RunnerEvents,
  RunnerStatusSnapshot,
  SessionRequest,
  SetInputStatePayload,
} from "@retrovane/shared/emulation";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";

type Payload<Name extends RunnerCommandName> = RunnerCommands[Name]["payload"];
type Unsubscribe = () => void;

export type RunnerForceStopReason = "manual" | "closeRomTimeout";

export type RunnerNetplayStatus =
  | { type: "stalled"; payload: RunnerEvents["netplayStalled"] }
  | { type: "resumed"; payload: RunnerEvents["netplayResumed"] };

export interface RunnerBinaryPathResolver {
  resolveRunnerBinaryPath(): string | undefined;
}

export interface RunnerProcessEnvironmentFactory {
  createRunnerProcessEnvironment(environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv;
}

/** The public face; its body follows in the next commit. */
export declare class RunnerProcessManager {
  constructor(
    desktopManagedLibraryPathResolver: DesktopManagedLibraryPathResolver,
    runnerBinaryPathResolver: RunnerBinaryPathResolver,
    runnerProcessEnvironmentFactory: RunnerProcessEnvironmentFactory,
  );

  getStatusSnapshot(): RunnerStatusSnapshot;
  subscribe(listener: (status: RunnerStatusSnapshot) => void): Unsubscribe;
  subscribeToFrames(listener: (frame: FrameReadyEventPayload) => void): Unsubscribe;
  subscribeToNetplayInputFrames(
    listener: (payload: RunnerEvents["netplayLocalInputFrame"]) => void,
  ): Unsubscribe;
  subscribeToNetplayPauseReached(
    listener: (payload: RunnerEvents["netplaySessionPauseReached"]) => void,
  ): Unsubscribe;
  subscribeToNetplayStateHashes(
    listener: (payload: RunnerEvents["netplayStateHash"]) => void,
  ): Unsubscribe;
  subscribeToNetplayStatus(listener: (status: RunnerNetplayStatus) => void): Unsubscribe;
  subscribeToRunnerStderr(listener: (text: string) => void): Unsubscribe;

  startIfPresent(): void;
  stop(): void;
  forceStop(reason?: RunnerForceStopReason): void;

  loadRom(payload: Payload<"loadRom">): Promise<void>;
  closeRom(payload: SessionRequest): Promise<void>;
  pause(payload: SessionRequest): Promise<void>;
  resume(payload: SessionRequest): Promise<void>;
  getControllerMetadata(): Promise<NativeControllerMetadataSnapshot>;
  setInputState(payload: SetInputStatePayload): void;

  captureScreenshot(payload: SessionRequest): Promise<void>;
  saveState(payload: SessionRequest & { slotId: string }): Promise<void>;
  loadState(payload: SessionRequest & { slotId: string }): Promise<void>;
  saveStateToFile(payload: Payload<"saveState">): Promise<void>;
  loadStateFromFile(payload: Payload<"loadState">): Promise<void>;

  getClipCaptureStatusSnapshot(): Promise<ClipCaptureStatusSnapshot>;
  startClipRecording(payload: SessionRequest): Promise<ClipCaptureStatusSnapshot>;
  stopClipRecordingToFile(payload: Payload<"stopClipRecording">): Promise<ClipRecordingResult>;
  saveReplayClipToFile(payload: Payload<"saveReplayClip">): Promise<ClipRecordingResult>;

  getDiscControlSnapshot(payload: SessionRequest): Promise<DiscControlSnapshot>;
  setDiscImage(payload: Payload<"setDiscImage">): Promise<DiscControlSnapshot>;
  setAudioMuted(payload: Payload<"setAudioMuted">): Promise<void>;
  setAudioSettings(payload: Payload<"setAudioSettings">): Promise<void>;
  setHardwareRenderFrameRateLimit(
    payload: Payload<"setHardwareRenderFrameRateLimit">,
  ): Promise<void>;
  setVideoPerformanceMode(payload: Payload<"setVideoPerformanceMode">): Promise<void>;
  setPlaybackSpeed(payload: Payload<"setPlaybackSpeed">): Promise<void>;
  syncCheats(payload: Payload<"syncCheats">): Promise<void>;

  startNetplayMode(payload: Payload<"startNetplayMode">): Promise<void>;
  stopNetplayMode(payload: SessionRequest): Promise<void>;
  scheduleNetplayPause(payload: Payload<"scheduleNetplayPause">): Promise<void>;
  saveNetplayStateFrameToFile(payload: Payload<"saveNetplayStateFrame">): Promise<void>;
  submitNetplayInputFrame(payload: Payload<"submitNetplayInputFrame">): void;
  updateNetplayServerFrame(payload: Payload<"updateNetplayServerFrame">): void;
}
