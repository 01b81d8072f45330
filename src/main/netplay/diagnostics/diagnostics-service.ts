/*
 * While an environment variable switches it on, samples the coordinator, the runner, the frame
 * rate and the audio once a second, and writes each sample as a short line to the console and, if
 * wanted, as a JSON line to a file. Between samples, frames go to the tracker, and the runner's
 * error output is cut into lines of which the latest audio metrics and dropped count are kept.
 * `start` subscribes to both and sets the timer, `stop` undoes that. Taking a snapshot restarts
 * the frame rate window, so it must happen once per interval.
 */
import { appendFile, mkdir } from "node:fs/promises";
import path from "node:path";
import { isEnvironmentFlagOn } from "@retrovane/shared/environment";
import type { RunnerProcessManager } from "../../runner/runner-process-manager.ts";
import type { DesktopNetplayCoordinator } from "../coordinator.ts";
import {
  type DesktopNetplayAudioMetrics,
  parseDesktopNetplayAudioMetricsLine,
  parseDesktopNetplayAudioOverflowLine,
} from "./audio-metrics.ts";
import { DesktopNetplayFrameRateTracker } from "./frame-rate-tracker.ts";
import { formatDesktopNetplayDiagnosticsLine } from "./summary-line.ts";

const diagnosticsIntervalMs = 1000;
const diagnosticsFileName = "netplay-diagnostics.ndjson";

export type DesktopNetplayDiagnosticsSnapshot = ReturnType<
  DesktopNetplayDiagnosticsService["createSnapshot"]
>;

/** On demand, tells every second how a room fares: a line on the terminal, a record in a file. */
export class DesktopNetplayDiagnosticsService {
  private readonly frameRate = new DesktopNetplayFrameRateTracker();
  /**
   * `atMs` is read from the same clock as the snapshot's `now`, so their difference is the age of
   * the metrics.
   */
  private audio: { atMs: number; metrics: DesktopNetplayAudioMetrics } | null = null;
  private totalDroppedAudioFrames: number | null = null;
  /**
   * The end of the last text received, as long as no line break has closed it.
   */
  private unfinishedLine = "";
  /**
   * Each write waits for the one before, so records reach the file in the order they were taken
   * even when the disk is slower than the timer.
   */
  private writes: Promise<unknown> = Promise.resolve();
  /**
   * What `stop` has to undo. It also tells whether the service runs: an empty list means it
   * doesn't.
   */
  private endings: (() => void)[] = [];

  constructor(
    private readonly coordinator: DesktopNetplayCoordinator,
    private readonly runner: RunnerProcessManager,
    private readonly resolveLogsDirectoryPath: () => string,
    private readonly environment: NodeJS.ProcessEnv = process.env,
  ) {}

  start(): void {
    if (!isEnvironmentFlagOn(this.environment.RV_NETPLAY_DIAGNOSTICS)) return;
    // A second start would double the timer and the subscriptions, and lose the means to end the
    // first ones.
    if (this.endings.length > 0) return;
    const filePath = this.resolveFilePath();
    console.info(
      `[netplay-diag] enabled; ${filePath ? `writing ${filePath}` : "file logging disabled"}`,
    );
    const interval = setInterval(() => this.emitSnapshot(), diagnosticsIntervalMs);
    // The timer alone doesn't keep the process alive.
    interval.unref();
    this.endings = [
      () => clearInterval(interval),
      this.runner.subscribeToFrames((frame) =>
        this.frameRate.recordFrame(frame, performance.now()),
      ),
      this.runner.subscribeToRunnerStderr((text) => this.handleRunnerStderr(text)),
    ];
  }

  stop(): void {
    // Undone in reverse, so the timer, which was set first, is cleared last. The emptied list lets
    // `start` work again.
    for (const end of this.endings.reverse()) end();
    this.endings = [];
  }

  private emitSnapshot(): void {
    // Taken before the check below, so the frame rate window restarts every second even while
    // nothing is told. Otherwise the first report of a room would average over all the idle time
    // before it.
    const snapshot = this.createSnapshot();
    const { netplay, runner } = snapshot;
    // Quiet outside a room, unless the running session keeps its save data in netplay mode.
    if (netplay.roomStatus === null && runner.saveDataMode !== "netplay") return;
    console.info(formatDesktopNetplayDiagnosticsLine(snapshot));
    const filePath = this.resolveFilePath();
    if (!filePath) return;
    // The `catch` ends each link, so a failed write costs its own record and the next one still
    // gets its turn.
    this.writes = this.writes
      .then(() => mkdir(path.dirname(filePath), { recursive: true }))
      .then(() => appendFile(filePath, `${JSON.stringify(snapshot)}\n`))
      .catch((error) =>
        console.warn(`[netplay-diag] failed to write diagnostics: ${error.message}`),
      );
  }

  /**
   * The exported snapshot type is inferred from this result, so a member added here reaches both
   * the JSON record and the input type of the summary line. Without a room or a session their
   * members are null and the players an empty list, which keeps the keys in the record.
   */
  private createSnapshot() {
    const now = performance.now();
    const { errorMessage, inviteCode, localPlayerIndex, phase, role, room } =
      this.coordinator.getSnapshot();
    const { activeSession, phase: statusPhase } = this.runner.getStatusSnapshot();
    const { client, ...progress } = this.coordinator.getDiagnosticsSnapshot();
    return {
      audio: this.audio && { ...this.audio.metrics, ageMs: Math.max(0, now - this.audio.atMs) },
      netplay: {
        client,
        errorMessage,
        inputDelayFrames: room?.session.controller.inputDelayFrames ?? null,
        inviteCode,
        ...progress,
        localPlayerIndex,
        phase,
        players: (room?.players ?? []).map((player) => ({
          displayNumber: player.displayNumber,
          inputConnected: player.inputConnected,
          lastSeenAgeMs: player.lastSeenAgeMs,
          playerIndex: player.playerIndex,
          runtimeState: player.runtimeState,
          status: player.status,
        })),
        role,
        roomStatus: room?.status ?? null,
      },
      runner: {
        coreId: activeSession?.coreId ?? null,
        platformId: activeSession?.platformId ?? null,
        runState: activeSession?.runState ?? null,
        saveDataMode: activeSession?.saveDataMode ?? null,
        sessionId: activeSession?.sessionId ?? null,
        statusPhase,
        title: activeSession?.title ?? null,
      },
      timestamp: new Date().toISOString(),
      video: this.frameRate.takeSnapshot(now),
    };
  }

  private handleRunnerStderr(text: string): void {
    // Text arrives in pieces that may end anywhere: "Desktop audio metr" waits here until "ics:
    // ..." completes it. After a closing line break the last part is empty, and nothing is carried
    // over.
    const lines = (this.unfinishedLine + text).split("\n");
    this.unfinishedLine = lines.pop() ?? "";
    for (const line of lines) {
      const totalDroppedFrames = parseDesktopNetplayAudioOverflowLine(line);
      if (totalDroppedFrames !== null) {
        // Kept for the metrics lines that follow; metrics already stored keep the total they were
        // made with.
        this.totalDroppedAudioFrames = totalDroppedFrames;
        continue;
      }
      const metrics = parseDesktopNetplayAudioMetricsLine(line, this.totalDroppedAudioFrames);
      if (metrics) this.audio = { atMs: performance.now(), metrics };
    }
  }

  /**
   * A path that isn't blank wins. A blank one that is set, or the file flag, picks the default
   * name in the logs directory. With neither the result is null and no file is written.
   */
  private resolveFilePath(): string | null {
    const { RV_NETPLAY_DIAGNOSTICS_FILE, RV_NETPLAY_DIAGNOSTICS_PATH } = this.environment;
    if (RV_NETPLAY_DIAGNOSTICS_PATH?.trim()) return RV_NETPLAY_DIAGNOSTICS_PATH.trim();
    const isWanted =
      RV_NETPLAY_DIAGNOSTICS_PATH !== undefined || isEnvironmentFlagOn(RV_NETPLAY_DIAGNOSTICS_FILE);
    return isWanted ? path.join(this.resolveLogsDirectoryPath(), diagnosticsFileName) : null;
  }
}
