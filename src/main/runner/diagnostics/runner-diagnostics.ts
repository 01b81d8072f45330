/*
 * Gathers what passes between the application and the runner, and attaches it to each report of a
 * stall, a bad exit, a forced stop or a broken pipe. The record methods keep times and values,
 * from which ages are worked out only when a report is made; a timer looks for stalls meanwhile.
 * Some state belongs to the process, some to the launch and some to the current stretch of play.
 * So the reset has to come with each new process and the launch diagnostic with each launch, or
 * old history shows up in new reports.
 */
import {
  type FrameReadyEventPayload,
  type RunnerCommandName,
  type RunnerLoadRomPayload,
  type RunnerStatusSnapshot,
  unansweredRunnerCommandNames,
} from "@retrovane/shared/emulation";
import {
  addDesktopMainBreadcrumb,
  captureDesktopRunnerDiagnostic,
  type RunnerDiagnosticReport,
} from "../../observability/crash-reporting.ts";
import { createRunnerLaunchDiagnostic, type RunnerLaunchDiagnostic } from "./launch-diagnostic.ts";
import { shouldCaptureRunnerExitDiagnostic } from "./report-filters.ts";
import { RunnerStderrLog } from "./stderr-log.ts";
import { RunnerStderrRingBuffer } from "./stderr-ring-buffer.ts";

export const runnerHangWatchdogIntervalMs = 5_000;
/**
 * Checked only at each interval, so a stall is normally noticed 10 to 15 seconds after the last
 * frame. With checks 4, 9 and 14 seconds after it, the third one reports.
 */
export const runnerHangFrameAgeThresholdMs = 10_000;

export type RunnerForceStopReason = "manual" | "closeRomTimeout";
export type RunnerLoadStateSource = "slot" | "direct";

/**
 * These leave no breadcrumb, but still count as the last command in a report.
 */
const noisyRunnerCommandBreadcrumbNames: readonly RunnerCommandName[] = [
  "pingRunner",
  ...unansweredRunnerCommandNames,
];

interface RunnerDiagnosticsSource {
  getPendingCommandNames(): RunnerCommandName[];
  getStatusSnapshot(): RunnerStatusSnapshot;
}

/** What is known since the process started. */
interface ProcessRecord {
  lastCommand: { atMs: number; name: RunnerCommandName } | null;
  lastStderrAtMs: number | null;
  lastStdoutAtMs: number | null;
}

/** What is known since the last launch. */
interface LaunchRecord {
  firstFrameAtMs: number | null;
  frameCount: number;
  lastFrame: Pick<
    FrameReadyEventPayload,
    "frameIndex" | "height" | "pixelFormat" | "transport" | "width"
  > | null;
  lastFrameAtMs: number | null;
  lastLoadState: {
    commandSource: RunnerLoadStateSource;
    requestedAtEpochMs: number;
    slotId: string | null;
  } | null;
}

/**
 * Both empty records are copied before use, because the records are changed in place: without the
 * copy, the frame count of one launch would carry over to the next.
 */
const emptyProcessRecord: ProcessRecord = {
  lastCommand: null,
  lastStderrAtMs: null,
  lastStdoutAtMs: null,
};

const emptyLaunchRecord: LaunchRecord = {
  firstFrameAtMs: null,
  frameCount: 0,
  lastFrame: null,
  lastFrameAtMs: null,
  lastLoadState: null,
};

/** Watches the runner and reports its failures; it never changes how the runner is driven. */
export class RunnerDiagnostics {
  private readonly stderrLines = new RunnerStderrRingBuffer();
  private stderrLog: RunnerStderrLog | null = null;
  private startedAtMs: number | null = null;
  private process = { ...emptyProcessRecord };
  private launch = { ...emptyLaunchRecord };
  private lastLaunch: RunnerLaunchDiagnostic | null = null;
  /**
   * Start of the current stretch of play, moved forward when a wait for another player begins or
   * ends. Null while nothing plays.
   */
  private playingSinceMs: number | null = null;
  private waitsForPlayer = false;
  /**
   * The session whose stall was already reported. Null lets the next stall be reported.
   */
  private lastHangReportKey: string | null = null;
  private lastStatusBreadcrumbKey: string | null = null;
  private hangWatchdog: NodeJS.Timeout | null = null;

  constructor(
    private readonly source: RunnerDiagnosticsSource,
    private readonly debugLoggingEnabled: boolean,
  ) {}

  /**
   * For each new process, before its output arrives, since this clears the lines and begins a new
   * log. The settings of the last launch stay until the next launch replaces them.
   */
  resetRunnerDiagnostics(): void {
    this.startedAtMs = Date.now();
    this.process = { ...emptyProcessRecord };
    this.launch = { ...emptyLaunchRecord };
    this.stderrLines.clear();
    this.stderrLog = this.debugLoggingEnabled ? new RunnerStderrLog() : null;
  }

  recordCommand(name: RunnerCommandName): void {
    this.process.lastCommand = { atMs: Date.now(), name };
    this.addRunnerCommandBreadcrumb(name);
  }

  recordStdoutLine(): void {
    this.process.lastStdoutAtMs = Date.now();
  }

  recordStderr(text: string): void {
    this.process.lastStderrAtMs = Date.now();
    this.stderrLines.pushChunk(text, this.debugLoggingEnabled);
    this.stderrLog?.append(text);
  }

  recordLaunchDiagnostic(payload: RunnerLoadRomPayload): void {
    // Frames of the previous game must not count for this one. What is known of the process stays,
    // as it may outlive a launch.
    this.launch = { ...emptyLaunchRecord };
    this.lastLaunch = createRunnerLaunchDiagnostic(payload);
    this.lastHangReportKey = null;
  }

  recordLoadStateDiagnostic(slotId: string | null, commandSource: RunnerLoadStateSource): void {
    this.launch.lastLoadState = { commandSource, requestedAtEpochMs: Date.now(), slotId };
  }

  recordFrame(frame: FrameReadyEventPayload): void {
    // Only these members are kept, so the record doesn't hold on to the rest of the payload.
    const { frameIndex, height, pixelFormat, transport, width } = frame;
    const now = Date.now();
    this.launch.firstFrameAtMs ??= now;
    this.launch.frameCount += 1;
    this.launch.lastFrame = { frameIndex, height, pixelFormat, transport, width };
    this.launch.lastFrameAtMs = now;
    // A frame ends the stall, so a later one in the same session is reported again.
    this.lastHangReportKey = null;
  }

  recordStatus(status: RunnerStatusSnapshot): void {
    if (status.activeSession?.runState !== "running") this.lastHangReportKey = null;
    // A repeated status keeps the start: running at 0 and again at 8 seconds still counts from 0.
    // A pause or another phase drops it, and play then starts counting afresh.
    this.playingSinceMs = isPlaying(status) ? (this.playingSinceMs ?? Date.now()) : null;
    // Otherwise a wait that never got its "resumed" would silence the watchdog for the next game
    // too.
    if (this.playingSinceMs === null) this.waitsForPlayer = false;
    this.addRunnerStatusBreadcrumb(status);
  }

  /** A game that waits for another player draws nothing either. */
  recordNetplayStatus(type: "stalled" | "resumed"): void {
    this.waitsForPlayer = type === "stalled";
    // Leaves the wait out of the time played: stalled at 20 seconds and resumed at 50, a check at
    // 55 sees 5 seconds.
    if (this.playingSinceMs !== null) this.playingSinceMs = Date.now();
  }

  getLastStderrLine(): string | undefined {
    return this.stderrLines.getLastLine();
  }

  startHangWatchdog(): void {
    // A second call keeps the running timer, and unref stops it from holding the process open.
    this.hangWatchdog ??= setInterval(
      () => this.captureRunnerHangIfNeeded(),
      runnerHangWatchdogIntervalMs,
    ).unref();
  }

  stopHangWatchdog(): void {
    if (this.hangWatchdog) clearInterval(this.hangWatchdog);
    this.hangWatchdog = null;
    this.lastHangReportKey = null;
  }

  /**
   * Adds the status of this moment. Unlike the reports below, one made directly through here
   * carries no history unless the caller adds it.
   */
  capture(report: Omit<RunnerDiagnosticReport, "runnerStatusSnapshot">): void {
    const runnerStatusSnapshot = this.source.getStatusSnapshot();
    captureDesktopRunnerDiagnostic({ ...report, runnerStatusSnapshot });
  }

  captureRunnerExitDiagnostic(
    message: string,
    exitCode: number | null,
    signal: NodeJS.Signals | null,
  ): void {
    if (!shouldCaptureRunnerExitDiagnostic(exitCode, signal)) return;
    this.captureWithHistory("runnerExit", message, { exitCode, signal, ...this.stderrTail() });
  }

  captureRunnerForceStopDiagnostic(reason: RunnerForceStopReason): void {
    this.captureWithHistory("runnerForceStop", `Native runner force-stopped: ${reason}`, {
      reason,
      ...this.stderrTail(),
    });
  }

  captureRunnerPipeErrorDiagnostic(
    error: NodeJS.ErrnoException,
    failedCommandName: RunnerCommandName | null,
  ): void {
    this.captureWithHistory("runnerPipeError", error.message, {
      failedCommandName,
      pipeErrorCode: error.code ?? null,
    });
  }

  /**
   * The age runs from the later of two moments, the start of play and the last frame. With a last
   * frame at 70 seconds and play resumed at 89, a check at 95 sees 6 seconds and stays silent.
   */
  private captureRunnerHangIfNeeded(): void {
    const { activeSession } = this.source.getStatusSnapshot();
    if (!activeSession || this.playingSinceMs === null || this.waitsForPlayer) return;
    // A slow launch or a long pause is no stall: only the time played counts.
    const frameAgeMs = Date.now() - Math.max(this.playingSinceMs, this.launch.lastFrameAtMs ?? 0);
    if (frameAgeMs < runnerHangFrameAgeThresholdMs) return;
    // Later checks of the same stall end here, until a frame, a pause or a new launch clears the
    // key.
    if (this.lastHangReportKey === activeSession.sessionId) return;
    this.lastHangReportKey = activeSession.sessionId;
    this.captureWithHistory(
      "runnerFrameWatchdog",
      `Native runner stopped producing frames for ${frameAgeMs}ms`,
      { ...this.stderrTail(), stderrTailLines: this.stderrLines.getLines() },
    );
  }

  private captureWithHistory(
    commandName: string,
    message: string,
    extra: Record<string, unknown>,
  ): void {
    this.capture({
      commandName,
      extra: { ...this.createRunnerDiagnosticExtra(), ...extra },
      message,
    });
  }

  /**
   * Gives ages rather than times, all measured now. Null means that the event hasn't happened in
   * the span its record covers.
   */
  private createRunnerDiagnosticExtra() {
    const { lastCommand, lastStderrAtMs, lastStdoutAtMs } = this.process;
    const { firstFrameAtMs, frameCount, lastFrame, lastFrameAtMs, lastLoadState } = this.launch;
    const pendingCommandNames = this.source.getPendingCommandNames();
    return {
      lastCommandAgeMs: ageOf(lastCommand?.atMs),
      lastCommandName: lastCommand?.name ?? null,
      firstFrameAgeMs: ageOf(firstFrameAtMs),
      framesReceivedSinceLaunch: frameCount,
      hasReceivedFrameSinceLaunch: frameCount > 0,
      lastFrame,
      lastFrameAgeMs: ageOf(lastFrameAtMs),
      lastLaunch: this.lastLaunch,
      lastLoadState: lastLoadState && {
        ...lastLoadState,
        ageMs: ageOf(lastLoadState.requestedAtEpochMs),
      },
      lastRunnerStderrAgeMs: ageOf(lastStderrAtMs),
      lastRunnerStdoutAgeMs: ageOf(lastStdoutAtMs),
      pendingCommandCount: pendingCommandNames.length,
      pendingCommandNames,
      runnerUptimeMs: ageOf(this.startedAtMs),
    };
  }

  private stderrTail() {
    return { stderrTail: this.getLastStderrLine() ?? null };
  }

  private addRunnerStatusBreadcrumb(status: RunnerStatusSnapshot): void {
    const { activeSession, phase } = status;
    // Such as "ready:session-1:paused". A status that differs only in other members, such as its
    // detail, gives the same key and adds nothing.
    const key = `${phase}:${activeSession?.sessionId ?? "none"}:${activeSession?.runState ?? "none"}`;
    if (key === this.lastStatusBreadcrumbKey) return;
    this.lastStatusBreadcrumbKey = key;
    addDesktopMainBreadcrumb("Runner status changed", describeStatus(status));
  }

  private addRunnerCommandBreadcrumb(commandName: RunnerCommandName): void {
    if (noisyRunnerCommandBreadcrumbNames.includes(commandName)) return;
    const status = describeStatus(this.source.getStatusSnapshot());
    addDesktopMainBreadcrumb("Runner command sent", { commandName, ...status });
  }
}

/**
 * A session can already be "running" in another phase, such as "loading"; that time doesn't count
 * as played.
 */
function isPlaying({ activeSession, phase }: RunnerStatusSnapshot): boolean {
  return phase === "ready" && activeSession?.runState === "running";
}

function describeStatus({ activeSession, phase }: RunnerStatusSnapshot) {
  return {
    active: activeSession !== null,
    coreId: activeSession?.coreId ?? null,
    phase,
    platformId: activeSession?.platformId ?? null,
    runState: activeSession?.runState ?? null,
  };
}

function ageOf(timeMs: number | null | undefined): number | null {
  // The loose comparison also catches the undefined of a missing last command. The system clock
  // can be set back, which would make an age negative, so it stops at 0.
  return timeMs == null ? null : Math.max(0, Date.now() - timeMs);
}
