/*
 * Starts the runner on demand and turns method calls into commands written to it. Calls that need
 * an answer go through `send`, which leaves a promise in the pending-command registry; those that
 * don't go through `post`. Lines from stdout pass to the event handler, which settles these
 * promises and replaces the status. The paths meet in `status` and `runnerProcess`: a process that
 * ends or is stopped is forgotten first, then its waiting commands are settled, then the new
 * status is shown. A stopped process may live on for a while, so a launch waits for `farewell`
 * before it loads.
 */
import { existsSync } from "node:fs";
import {
  type ClipCaptureStatusSnapshot,
  type ClipRecordingResult,
  type DiscControlSnapshot,
  type FrameReadyEventPayload,
  idleClipCaptureStatusSnapshot,
  type NativeControllerMetadataSnapshot,
  type RunnerActiveSession,
  type RunnerCommandEnvelope,
  type RunnerCommandName,
  type RunnerCommands,
  type RunnerEvents,
  type RunnerStatusSnapshot,
  runnerProtocolVersion,
  type SessionRequest,
  type SetInputStatePayload,
  type UnansweredRunnerCommandName,
} from "@retrovane/shared/emulation";
import type { DesktopSaveStateSlotService } from "../library/save-states/save-state-slots.ts";
import type { ScreenshotPathAllocator } from "../library/screenshots/screenshot-paths.ts";
import { ListenerSet } from "../listener-set.ts";
import { longRunningRunnerCommandTimeoutMs } from "./command-time-limits.ts";
import {
  clipEncodingRunnerCommandNames,
  createRunnerCommandEnvelope,
  pendingCommandsResolvedOnExpectedRunnerStop,
  type RunnerReply,
  runnerCommandsWithoutGame,
} from "./commands.ts";
import { isRunnerDebugLoggingEnabled } from "./diagnostics/debug-logging.ts";
import { RunnerDiagnostics, type RunnerForceStopReason } from "./diagnostics/runner-diagnostics.ts";
import { RunnerProcessEventHandler } from "./event-handler.ts";
import { RawFrameStreamClient } from "./frame-stream/raw-frame-stream-client.ts";
import { IdleRunnerLifetime } from "./idle-lifetime.ts";
import { LatestInputState } from "./latest-input-state.ts";
import { RunnerPendingCommandRegistry, RunnerRefusal } from "./pending-commands.ts";
import { RunnerProcess } from "./runner-process.ts";

/**
 * How long a close may go unanswered, unless a clip is being encoded.
 */
export const closeRomForceStopTimeoutMs = 2_500;

const noActiveSession = "No active emulator session.";
const stoppedTooEarly = "The game was stopped before it began.";

type Payload<Name extends RunnerCommandName> = RunnerCommands[Name]["payload"];
type Unsubscribe = () => void;

/**
 * Stalls and resumes come through one subscription, told apart by `type`.
 */
export type RunnerNetplayStatus =
  | { type: "stalled"; payload: RunnerEvents["netplayStalled"] }
  | { type: "resumed"; payload: RunnerEvents["netplayResumed"] };

/**
 * Asked again at each start, so a binary that appears while the app runs is found by the next
 * operation. Undefined leads to the "missing" phase.
 */
export interface RunnerBinaryPathResolver {
  resolveRunnerBinaryPath(): string | undefined;
}

export interface RunnerProcessEnvironmentFactory {
  createRunnerProcessEnvironment(environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv;
}

/** Owns the runner: the one program that plays games, one at a time, as a child process. */
export class RunnerProcessManager {
  private status: RunnerStatusSnapshot = {
    activeSession: null,
    detail: "Native runner has not been started yet.",
    phase: "stopped",
    supportedPlatformIds: [],
  };
  /**
   * The process that commands go to. It is null as soon as a stop is requested, even while that
   * process still runs.
   */
  private runnerProcess: RunnerProcess | null = null;
  /** Resolves once all stopped runners are gone. Until then they may still write what a game saved. */
  farewell: Promise<unknown> = Promise.resolve();
  /**
   * The payload of the newest launch, compared by identity to tell whether a failure still
   * concerns the status. `stop` sets it to null, which makes a launch that is still waiting give
   * up.
   */
  private latestLaunch: Payload<"loadRom"> | null = null;

  private readonly statusListeners = new ListenerSet<RunnerStatusSnapshot>();
  private readonly frameListeners = new ListenerSet<FrameReadyEventPayload>();
  private readonly netplayInputFrameListeners = new ListenerSet<
    RunnerEvents["netplayLocalInputFrame"]
  >();
  private readonly netplayPauseReachedListeners = new ListenerSet<
    RunnerEvents["netplaySessionPauseReached"]
  >();
  private readonly netplayStateHashListeners = new ListenerSet<RunnerEvents["netplayStateHash"]>();
  private readonly netplayStatusListeners = new ListenerSet<RunnerNetplayStatus>();
  private readonly stderrListeners = new ListenerSet<string>();

  /**
   * Class fields are set from top to bottom and several of those below take this value, so it has
   * to stay above them.
   */
  private readonly debugLoggingEnabled = isRunnerDebugLoggingEnabled();
  private readonly pendingCommands = new RunnerPendingCommandRegistry();
  private readonly diagnostics = new RunnerDiagnostics(
    {
      getPendingCommandNames: () =>
        this.pendingCommands.snapshotPendingCommands().map(({ commandName }) => commandName),
      // A function and not a value, because `updateStatus` puts a new object in `status` each
      // time.
      getStatusSnapshot: () => this.status,
    },
    this.debugLoggingEnabled,
  );
  /**
   * Frames arrive either over this stream or as `frameReady` events on stdout; both end in
   * `emitFrameReady`, so listeners needn't know which.
   */
  private readonly frameStream = new RawFrameStreamClient(
    (frame) => this.emitFrameReady(frame),
    this.debugLoggingEnabled,
  );
  private readonly inputState = new LatestInputState(
    (payload) => this.post("setInputState", payload),
    this.debugLoggingEnabled,
  );
  private readonly idleLifetime = new IdleRunnerLifetime(() => this.stopIfStillIdle());
  private readonly eventHandler = new RunnerProcessEventHandler({
    captureRunnerDiagnostic: (report) => this.diagnostics.capture(report),
    connectRawFrameStream: (payload) => this.frameStream.connect(payload),
    debugLoggingEnabled: this.debugLoggingEnabled,
    emitFrameReady: (frame) => this.emitFrameReady(frame),
    emitNetplayLocalInputFrame: (payload) => this.netplayInputFrameListeners.notify(payload),
    emitNetplayPauseReached: (payload) => this.netplayPauseReachedListeners.notify(payload),
    emitNetplayResumed: (payload) => this.emitNetplayStatus({ type: "resumed", payload }),
    emitNetplayStalled: (payload) => this.emitNetplayStatus({ type: "stalled", payload }),
    emitNetplayStateHash: (payload) => this.netplayStateHashListeners.notify(payload),
    getStatusSnapshot: () => this.status,
    rejectPendingCommand: (requestId, error) => this.pendingCommands.reject(requestId, error),
    resolvePendingCommandWithResult: (requestId, result) =>
      this.pendingCommands.resolveWithResult(requestId, result),
    updateStatus: (status) => this.updateStatus(status),
  });
  /**
   * Does nothing until `beforeSessionEnds` replaces it, so the callers can await it without a
   * check.
   */
  private prepareSessionEnd = async () => {};

  constructor(
    private readonly saveStateSlots: DesktopSaveStateSlotService,
    private readonly screenshotPaths: ScreenshotPathAllocator,
    private readonly runnerBinaryPathResolver: RunnerBinaryPathResolver,
    private readonly runnerProcessEnvironmentFactory: RunnerProcessEnvironmentFactory,
  ) {}

  // Observing

  getStatusSnapshot(): RunnerStatusSnapshot {
    return this.status;
  }

  subscribe(listener: (status: RunnerStatusSnapshot) => void): Unsubscribe {
    return this.statusListeners.add(listener);
  }

  subscribeToFrames(listener: (frame: FrameReadyEventPayload) => void): Unsubscribe {
    return this.frameListeners.add(listener);
  }

  subscribeToNetplayInputFrames(
    listener: (payload: RunnerEvents["netplayLocalInputFrame"]) => void,
  ): Unsubscribe {
    return this.netplayInputFrameListeners.add(listener);
  }

  subscribeToNetplayPauseReached(
    listener: (payload: RunnerEvents["netplaySessionPauseReached"]) => void,
  ): Unsubscribe {
    return this.netplayPauseReachedListeners.add(listener);
  }

  subscribeToNetplayStateHashes(
    listener: (payload: RunnerEvents["netplayStateHash"]) => void,
  ): Unsubscribe {
    return this.netplayStateHashListeners.add(listener);
  }

  subscribeToNetplayStatus(listener: (status: RunnerNetplayStatus) => void): Unsubscribe {
    return this.netplayStatusListeners.add(listener);
  }

  subscribeToRunnerStderr(listener: (text: string) => void): Unsubscribe {
    return this.stderrListeners.add(listener);
  }

  // The life of the process

  startIfPresent(): void {
    // Makes repeated calls harmless. It also ends the recursion from the posts below, which come
    // back here through `canReceive` and `requireRunner`.
    if (this.runnerProcess) return;
    const binaryPath = this.runnerBinaryPathResolver.resolveRunnerBinaryPath();
    if (!binaryPath) {
      this.showNoRunner(
        "missing",
        "Native runner binary not found yet. Build native/runner to enable emulation IPC.",
      );
      return;
    }
    this.showNoRunner("starting", `Starting runner from ${binaryPath}`);
    this.diagnostics.resetRunnerDiagnostics();
    try {
      this.runnerProcess = this.spawnRunner(binaryPath);
    } catch (error) {
      // Covers a spawn that throws at once; one that fails later arrives through `onError`. Both
      // get the same treatment.
      this.handleProcessError(error as Error);
      return;
    }
    this.diagnostics.startHangWatchdog();
    // These need `runnerProcess` to be set already. They are the first commands a new process
    // gets, ahead of the one that caused the start.
    this.post("initializeRunner", { protocolVersion: runnerProtocolVersion });
    this.post("pingRunner", { issuedAt: new Date().toISOString() });
  }

  stop(): void {
    // Tells a launch that is still waiting for `prepareSessionEnd` not to go on, as its next step
    // would start a new runner.
    this.latestLaunch = null;
    this.stopRunnerProcess("SIGTERM", "Native runner stopped.");
  }

  forceStop(reason: RunnerForceStopReason = "manual"): void {
    // Captured before the stop, which clears the session and the waiting commands that the
    // diagnostics read. With nothing running there is nothing to report.
    if (this.runnerProcess || this.status.activeSession) {
      this.diagnostics.captureRunnerForceStopDiagnostic(reason);
    }
    // One that closes slowly may still be writing what the game saved, to a disk that has to wake up.
    const signal = reason === "closeRomTimeout" ? "SIGTERM" : "SIGKILL";
    this.stopRunnerProcess(signal, "Native runner force-stopped.");
  }

  private spawnRunner(binaryPath: string): RunnerProcess {
    const environment = this.runnerProcessEnvironmentFactory.createRunnerProcessEnvironment(
      process.env,
    );
    // The callbacks compare this process with the current one, since events of an old process can
    // arrive after a new one has started. They refer to the constant being assigned, so none of
    // them may be called before the constructor returns.
    const runnerProcess: RunnerProcess = new RunnerProcess(binaryPath, environment, {
      onError: (error) => {
        if (!this.isReplaced(runnerProcess)) this.handleProcessError(error);
      },
      onExit: (exitCode, signal) => this.handleRunnerExit(runnerProcess, exitCode, signal),
      onPipeError: (error) => this.handleRunnerStdinError(runnerProcess, error, null),
      onStderr: (text) => {
        // Looser than the check for stdout: a stopped runner without a successor is still heard,
        // so its last words can reach the status.
        if (this.isReplaced(runnerProcess)) return;
        this.diagnostics.recordStderr(text);
        this.stderrListeners.notify(text);
      },
      onStdoutLine: (line) => {
        // Once a process is stopped its output no longer counts, or a late event could bring back
        // a session that was just cleared.
        if (this.runnerProcess !== runnerProcess) return;
        this.diagnostics.recordStdoutLine();
        this.eventHandler.handleRunnerStdoutLine(line);
      },
    });
    return runnerProcess;
  }

  private handleProcessError(error: Error): void {
    this.diagnostics.capture({ commandName: "runnerProcessError", message: error.message });
    // Also true when there is no process, as after a spawn that threw. A process that did start is
    // kept: its waiting commands are left for its exit, a stop or their timeouts.
    if (!this.runnerProcess?.hasStarted) {
      // No exit will follow, so the next operation must be free to start another process.
      this.forgetProcess();
      this.pendingCommands.rejectAll(error);
    }
    this.updateStatus({
      ...this.status,
      activeSession: null,
      detail: error.message,
      phase: "error",
    });
  }

  private handleRunnerExit(
    runnerProcess: RunnerProcess,
    exitCode: number | null,
    signal: NodeJS.Signals | null,
  ): void {
    // After a stop without a new start nothing has replaced this process, so its exit still shows.
    // Once another runner is current, the exit must not clear that one's session and commands.
    if (this.isReplaced(runnerProcess)) return;
    const summary = `Runner exited: code=${exitCode} signal=${signal}`;
    const lastStderrLine = this.diagnostics.getLastStderrLine();
    if (!runnerProcess.exitExpected) {
      // Comes before `rejectAll`, because the report lists the commands that were waiting.
      this.diagnostics.captureRunnerExitDiagnostic(summary, exitCode, signal);
    }
    this.forgetProcess();
    // Callers that await these commands continue only after this method has returned. `loadRom`
    // then finds the phase "stopped" instead of "loading" and leaves the fuller detail in place.
    this.pendingCommands.rejectAll(new Error(summary));
    this.showNoRunner(
      "stopped",
      lastStderrLine ? `${summary}. Last runner stderr: ${lastStderrLine}` : summary,
    );
  }

  private stopRunnerProcess(signal: NodeJS.Signals, detail: string): void {
    const { runnerProcess } = this;
    this.forgetProcess();
    // Commands that a stop makes pointless, such as a pause, complete without a result; others,
    // such as a save, fail with `detail`.
    this.pendingCommands.rejectAll(new Error(detail), pendingCommandsResolvedOnExpectedRunnerStop);
    // Joined to the earlier promise and not put in its place, as a runner stopped before this one
    // may still be saving.
    if (runnerProcess) this.farewell = Promise.all([this.farewell, runnerProcess.end(signal)]);
    this.showNoRunner("stopped", detail);
  }

  private stopIfStillIdle(): void {
    // Checked again when the time is up. A command that still waits, or a phase other than
    // "ready", keeps the process alive.
    const isIdle =
      this.runnerProcess &&
      !this.status.activeSession &&
      this.status.phase === "ready" &&
      this.pendingCommands.snapshotPendingCommands().length === 0;
    if (isIdle) this.stopRunnerProcess("SIGTERM", "Native runner stopped while idle.");
  }

  /**
   * Drops what belongs to the current process, but neither ends it nor settles its commands; the
   * callers do that where it applies.
   */
  private forgetProcess(): void {
    this.runnerProcess = null;
    this.inputState.drop();
    this.frameStream.disconnect();
    this.idleLifetime.reset();
    this.diagnostics.stopHangWatchdog();
  }

  /**
   * False when no process is current, so what a stopped runner still reports counts until the next
   * one starts.
   */
  private isReplaced(runnerProcess: RunnerProcess): boolean {
    return this.runnerProcess !== null && this.runnerProcess !== runnerProcess;
  }

  // Playing a game

  /** What must be done before the running game ends, whoever ends it. */
  beforeSessionEnds(prepare: () => Promise<void>): void {
    this.prepareSessionEnd = prepare;
  }

  async loadRom(payload: Payload<"loadRom">): Promise<void> {
    // Comes first, so that a launch without a runner fails before the running game is disturbed or
    // the status says "loading".
    this.requireRunner();
    this.latestLaunch = payload;
    if (this.status.activeSession) await this.prepareSessionEnd();
    // Checks for null only: `stop` ends the launch here, while a newer launch doesn't.
    if (!this.latestLaunch) throw new Error(stoppedTooEarly);
    this.frameStream.disconnect();
    this.diagnostics.recordLaunchDiagnostic(payload);
    const detail = `Loading ${payload.title} with ${payload.coreId}`;
    this.updateStatus({ ...this.status, detail, phase: "loading" });
    // Kept from before the wait, because a stop during it sets the field to null. Only this
    // reference still tells that the process was asked to end; without the check below, `send`
    // would start a new runner for a game that was called off.
    const { runnerProcess } = this;
    try {
      await this.farewell; // the game reads what those save
      if (runnerProcess?.exitExpected) throw new Error(stoppedTooEarly);
      await this.send("loadRom", payload);
    } catch (error) {
      // An older launch that fails must not overwrite the status of a newer one. If the runner has
      // exited or was stopped, the phase is no longer "loading" and that message stays.
      if (this.latestLaunch === payload && this.status.phase === "loading") {
        // A runner that refuses a game goes on with the one before, and is ready for the next.
        const phase = error instanceof RunnerRefusal ? "ready" : "error";
        this.updateStatus({ ...this.status, detail: (error as Error).message, phase });
      }
      throw error;
    }
  }

  /** Completes also when the runner doesn't answer: it is then stopped by force. */
  async closeRom(payload: SessionRequest): Promise<void> {
    if (this.status.activeSession) await this.prepareSessionEnd();
    // Looked at again because the session may have ended while `prepareSessionEnd` ran; the close
    // is then already done.
    if (!this.status.activeSession) return;
    const closed = this.send("closeRom", payload);
    // A runner that encodes a clip can't be expected to answer within 2.5 seconds, and a forced
    // stop would lose the clip.
    const isEncodingClip = this.pendingCommands.hasPendingCommand(clipEncodingRunnerCommandNames);
    const forceStop = setTimeout(
      () => this.forceStop("closeRomTimeout"),
      isEncodingClip ? longRunningRunnerCommandTimeoutMs : closeRomForceStopTimeoutMs,
    );
    // Clears the timer after a failure too; otherwise it could later stop a runner that is playing
    // the next game.
    await closed.finally(() => clearTimeout(forceStop));
  }

  pause(payload: SessionRequest): Promise<void> {
    return this.send("pause", payload);
  }

  resume(payload: SessionRequest): Promise<void> {
    return this.send("resume", payload);
  }

  /** Keeps only the newest sample; one for another session is dropped. */
  setInputState(payload: SetInputStatePayload): void {
    const { activeSession } = this.status;
    if (!activeSession) return;
    // Null stands for whichever game is running, so only an id that differs from the active one is
    // turned away.
    if (payload.sessionId !== null && payload.sessionId !== activeSession.sessionId) return;
    this.inputState.push(payload);
  }

  /**
   * Doesn't reject: a runner that is missing or fails gives a snapshot without controllers, with
   * the reason in `error`.
   */
  async getControllerMetadata(): Promise<NativeControllerMetadataSnapshot> {
    try {
      return await this.send("getControllerMetadata", {});
    } catch (error) {
      return createUnavailableControllerMetadataSnapshot((error as Error).message);
    }
  }

  // What a game leaves behind

  async captureScreenshot({ sessionId }: SessionRequest): Promise<void> {
    const session = this.requireActiveSession();
    // The command is sent inside the callback, so the allocator can keep the path taken until the
    // runner has answered. Two captures in the same second thus get different names.
    await this.screenshotPaths.withFreePath(session, (screenshotFilePath) =>
      this.send("captureScreenshot", { screenshotFilePath, sessionId }),
    );
  }

  async saveState({ sessionId, slotId }: SessionRequest & { slotId: string }): Promise<void> {
    const session = this.requireActiveSession();
    // The active session tells which game and core the files belong to. A save goes to the current
    // location and never to the legacy one.
    const { current } = this.saveStateSlots.resolveSlotFiles({ ...session, slotId });
    await this.send("saveState", { ...current, sessionId, slotId });
  }

  async loadState({ sessionId, slotId }: SessionRequest & { slotId: string }): Promise<void> {
    const session = this.requireActiveSession();
    const { current, legacy } = this.saveStateSlots.resolveSlotFiles({ ...session, slotId });
    // The older location is used only while the current one has no file, so a slot that was saved
    // again loads the newer state.
    const { stateFilePath } = legacy && !existsSync(current.stateFilePath) ? legacy : current;
    this.diagnostics.recordLoadStateDiagnostic(slotId, "slot");
    await this.send("loadState", { sessionId, slotId, stateFilePath });
  }

  saveStateToFile(payload: Payload<"saveState">): Promise<void> {
    return this.send("saveState", payload);
  }

  loadStateFromFile(payload: Payload<"loadState">): Promise<void> {
    this.diagnostics.recordLoadStateDiagnostic(payload.slotId, "direct");
    return this.send("loadState", payload);
  }

  async getClipCaptureStatusSnapshot(): Promise<ClipCaptureStatusSnapshot> {
    // Without a game `send` gives undefined, which means that nothing is being captured.
    return (await this.send("getClipRecordingStatus", {})) ?? idleClipCaptureStatusSnapshot;
  }

  async startClipRecording(payload: SessionRequest): Promise<ClipCaptureStatusSnapshot> {
    await this.send("startClipRecording", payload);
    // The start command brings back no status of its own, so it is asked for afterwards.
    return this.getClipCaptureStatusSnapshot();
  }

  stopClipRecordingToFile(payload: Payload<"stopClipRecording">): Promise<ClipRecordingResult> {
    return this.send("stopClipRecording", payload);
  }

  saveReplayClipToFile(payload: Payload<"saveReplayClip">): Promise<ClipRecordingResult> {
    return this.send("saveReplayClip", payload);
  }

  // Settings of the running game

  getDiscControlSnapshot(payload: SessionRequest): Promise<DiscControlSnapshot> {
    return this.send("getDiscControl", payload);
  }

  setDiscImage(payload: Payload<"setDiscImage">): Promise<DiscControlSnapshot> {
    return this.send("setDiscImage", payload);
  }

  setAudioMuted(payload: Payload<"setAudioMuted">): Promise<void> {
    return this.send("setAudioMuted", payload);
  }

  setAudioSettings(payload: Payload<"setAudioSettings">): Promise<void> {
    return this.send("setAudioSettings", payload);
  }

  setHardwareRenderFrameRateLimit(
    payload: Payload<"setHardwareRenderFrameRateLimit">,
  ): Promise<void> {
    return this.send("setHardwareRenderFrameRateLimit", payload);
  }

  setVideoPerformanceMode(payload: Payload<"setVideoPerformanceMode">): Promise<void> {
    return this.send("setVideoPerformanceMode", payload);
  }

  setPlaybackSpeed(payload: Payload<"setPlaybackSpeed">): Promise<void> {
    return this.send("setPlaybackSpeed", payload);
  }

  syncCheats(payload: Payload<"syncCheats">): Promise<void> {
    return this.send("syncCheats", payload);
  }

  // Netplay

  startNetplayMode(payload: Payload<"startNetplayMode">): Promise<void> {
    return this.send("startNetplayMode", payload);
  }

  stopNetplayMode(payload: SessionRequest): Promise<void> {
    return this.send("stopNetplayMode", payload);
  }

  scheduleNetplayPause(payload: Payload<"scheduleNetplayPause">): Promise<void> {
    return this.send("scheduleNetplayPause", payload);
  }

  saveNetplayStateFrameToFile(payload: Payload<"saveNetplayStateFrame">): Promise<void> {
    return this.send("saveNetplayStateFrame", payload);
  }

  submitNetplayInputFrame(payload: Payload<"submitNetplayInputFrame">): void {
    this.post("submitNetplayInputFrame", payload);
  }

  updateNetplayServerFrame(payload: Payload<"updateNetplayServerFrame">): void {
    this.post("updateNetplayServerFrame", payload);
  }

  // Reaching the runner

  private requireRunner(): void {
    this.startIfPresent();
    // The failed start has just put its reason in the status, such as the missing binary, so the
    // caller gets that text as the error.
    if (!this.runnerProcess) throw new Error(this.status.detail || "Native runner is unavailable.");
  }

  /** The game to act on; without one the status says so. */
  private requireActiveSession(): RunnerActiveSession {
    const { activeSession } = this.status;
    if (activeSession) return activeSession;
    // With no process the status already says why, for example "missing", and that is worth more
    // than this message.
    if (this.runnerProcess) {
      this.updateStatus({ ...this.status, detail: noActiveSession, phase: "error" });
    }
    throw new Error(noActiveSession);
  }

  /** False when there is nothing to do for it. */
  private canReceive(name: RunnerCommandName): boolean {
    const withoutGame = runnerCommandsWithoutGame[name];
    if (withoutGame === "startsRunner") {
      this.requireRunner();
      return true;
    }
    if (!this.status.activeSession && withoutGame === "fails") throw new Error(noActiveSession);
    return this.status.activeSession !== null;
  }

  private async send<Name extends Exclude<RunnerCommandName, UnansweredRunnerCommandName>>(
    name: Name,
    payload: Payload<Name>,
  ): Promise<RunnerReply<Name>> {
    // As the method is async, an error thrown by `canReceive` reaches the caller as a rejection
    // and not as an exception.
    if (!this.canReceive(name)) return undefined as RunnerReply<Name>;
    return this.pendingCommands.waitForCommand(
      createRunnerCommandEnvelope(name, payload),
      (envelope) => {
        if (!this.writeEnvelope(envelope)) {
          // Thrown inside the registry's send step, which rejects the promise at once instead of
          // letting it run into its timeout.
          throw new Error("Native runner command pipe is unavailable.");
        }
      },
    );
  }

  /** For those whose reply nobody reads. */
  private post<Name extends RunnerCommandName>(name: Name, payload: Payload<Name>): void {
    if (this.canReceive(name)) this.writeEnvelope(createRunnerCommandEnvelope(name, payload));
  }

  private writeEnvelope(envelope: RunnerCommandEnvelope): boolean {
    const { runnerProcess } = this;
    if (!runnerProcess?.isWritable) return false;
    this.diagnostics.recordCommand(envelope.name);
    // The callback keeps the process it wrote to, since the error may come after another one has
    // taken its place.
    return runnerProcess.write(envelope, (error) =>
      this.handleRunnerStdinError(runnerProcess, error, envelope.name),
    );
  }

  private handleRunnerStdinError(
    runnerProcess: RunnerProcess,
    error: Error,
    commandName: RunnerCommandName | null,
  ): void {
    // A closed pipe is normal when the process ends. The waiting command isn't settled here; the
    // exit, a stop or its timeout does that.
    if (isExpectedRunnerPipeError(error)) {
      if (this.debugLoggingEnabled) {
        console.info(
          `[retrovane-runner] ignored runner stdin pipe error after stop: ${error.message}`,
        );
      }
    } else if (this.runnerProcess === runnerProcess) {
      this.diagnostics.captureRunnerPipeErrorDiagnostic(error, commandName);
    }
  }

  // What the runner tells

  private emitFrameReady(frame: FrameReadyEventPayload): void {
    this.diagnostics.recordFrame(frame);
    this.frameListeners.notify(frame);
  }

  private emitNetplayStatus(status: RunnerNetplayStatus): void {
    this.diagnostics.recordNetplayStatus(status.type);
    this.netplayStatusListeners.notify(status);
  }

  private updateStatus(status: RunnerStatusSnapshot): void {
    // The only place that replaces the status after construction. It is set before anyone is told,
    // so a listener that calls `getStatusSnapshot` gets the new one.
    this.status = status;
    this.idleLifetime.reconcileIdleRunnerLifetime(status);
    this.diagnostics.recordStatus(status);
    this.statusListeners.notify(status);
  }

  /**
   * For phases without a usable runner: the session and the platforms of the last process are
   * cleared with it.
   */
  private showNoRunner(phase: "missing" | "starting" | "stopped", detail: string): void {
    this.updateStatus({ activeSession: null, detail, phase, supportedPlatformIds: [] });
  }
}

/**
 * The message is searched too, for errors that carry no such code: "write EPIPE" matches as a
 * whole word in either case.
 */
function isExpectedRunnerPipeError(error: NodeJS.ErrnoException): boolean {
  return (
    error.code === "EPIPE" ||
    error.code === "ERR_STREAM_DESTROYED" ||
    /\bEPIPE\b|\bstream destroyed\b/i.test(error.message)
  );
}

function createUnavailableControllerMetadataSnapshot(
  error: string,
): NativeControllerMetadataSnapshot {
  return { controllers: [], error, provider: "none", providerAvailable: false };
}
