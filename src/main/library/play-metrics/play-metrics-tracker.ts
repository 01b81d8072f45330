/*
 * Follows one emulation session at a time and turns its statuses into stored play counts and
 * seconds. Statuses and timer flushes both pass through one promise queue, so a step sees the
 * session as the step before left it. A status may end the old session, begin a new one, and start
 * or stop the measuring; the flush timer is then matched to the result. While the game runs, the
 * timer stores whole seconds at intervals, so that only a little time is still unstored at any
 * moment.
 */
import type { RunnerActiveSession, RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import type { DesktopLibraryGamePlayMetricsFile } from "./play-metrics-file.ts";

export type PlayMetricsFailureOperation = "runner-status-update" | "running-session-flush";

export interface PlayMetricsFailureReporter {
  recordFailure(operation: PlayMetricsFailureOperation, error: unknown): void;
}

export class ConsolePlayMetricsFailureReporter implements PlayMetricsFailureReporter {
  recordFailure(operation: PlayMetricsFailureOperation, error: unknown): void {
    console.warn("[library] play metrics not stored", { operation, error });
  }
}

interface TrackedPlaySession {
  sessionId: string;
  gameId: string;
  /** From here on running time is not measured yet; null while the game doesn't run. */
  runningSinceMs: number | null;
  /** Measured, but not stored. */
  unstoredMs: number;
}

const runningFlushIntervalMs = 30_000;
/** Time is measured more often than this, unless the computer sleeps or its clock is set. */
const longestGapMs = 120_000;

/** Turns the runner's status into play counts, last-played times and seconds of play. */
export class DesktopPlayMetricsTracker {
  private session: TrackedPlaySession | null = null;
  private flushTimer: NodeJS.Timeout | undefined;
  private steps: Promise<void> = Promise.resolve();

  constructor(
    private readonly playMetricsFile: DesktopLibraryGamePlayMetricsFile,
    private readonly changeAnnouncer: { notifyChanged(): void },
    private readonly failureReporter: PlayMetricsFailureReporter,
  ) {}

  get playedGameId(): string | undefined {
    return this.session?.gameId;
  }

  /** Never fails. Statuses take effect one after another. */
  handleRunnerStatusSnapshot({ activeSession }: RunnerStatusSnapshot): Promise<void> {
    return this.enqueue("runner-status-update", async () => {
      try {
        // The clock is read when the step's turn comes, not when the status arrives.
        await this.follow(activeSession, Date.now());
      } finally {
        this.refreshFlushTimer();
      }
    });
  }

  private enqueue(
    operation: PlayMetricsFailureOperation,
    step: () => Promise<void>,
  ): Promise<void> {
    // The catch comes after each step, so a failed one is reported and the queue goes on with the
    // next.
    this.steps = this.steps
      .then(step)
      .catch((error) => this.failureReporter.recordFailure(operation, error));
    return this.steps;
  }

  private async follow(active: RunnerActiveSession | null, now: number): Promise<void> {
    if (this.session && this.session.sessionId !== active?.sessionId) {
      const finished = this.session;
      await this.stopCounting(finished, now).finally(() => {
        // Cleared even when storing fails, or the finished session would be counted on with the
        // next status.
        this.session = null;
      });
      this.changeAnnouncer.notifyChanged();
    }
    if (!active) return;
    const { sessionId, gameId } = active;
    if (!this.session) {
      // Stored before the session is remembered: if this fails, the next status with an active
      // session tries again.
      await this.playMetricsFile.recordSessionStarted(gameId, new Date(now));
      this.session = { sessionId, gameId, runningSinceMs: null, unstoredMs: 0 };
      this.changeAnnouncer.notifyChanged();
    }
    if (active.runState === "running") {
      // A repeated "running" status must keep the earlier start, or the time since then would be
      // lost.
      this.session.runningSinceMs ??= now;
    } else if (this.session.runningSinceMs !== null) {
      await this.stopCounting(this.session, now);
      this.changeAnnouncer.notifyChanged();
    }
    // Set last, so that time counted in this step goes to the id it was played under.
    this.session.gameId = gameId;
  }

  private async stopCounting(session: TrackedPlaySession, now: number): Promise<void> {
    try {
      await this.countRunningTime(session, now);
    } finally {
      session.runningSinceMs = null;
      // Drops the part below a second and keeps whole seconds that could not be stored: after a
      // failure 2,400 ms become 2,000, after a success the remaining 400 become 0.
      session.unstoredMs -= session.unstoredMs % 1000;
    }
  }

  private async countRunningTime(session: TrackedPlaySession, now: number): Promise<void> {
    if (session.runningSinceMs === null) return;
    const gapMs = now - session.runningSinceMs;
    const isPlausible = gapMs >= 0 && gapMs <= longestGapMs;
    // A gap of an hour, or a negative one, counts as a single interval of 30 seconds.
    session.unstoredMs += isPlausible ? gapMs : runningFlushIntervalMs;
    session.runningSinceMs = now;
    const seconds = Math.floor(session.unstoredMs / 1000);
    if (seconds === 0) return;
    await this.playMetricsFile.addPlayedSeconds(session.gameId, seconds);
    // Only after storing succeeded, so a failure leaves the time for the next attempt. Of 30,500
    // ms, 30 seconds are stored and 500 ms stay.
    session.unstoredMs -= seconds * 1000;
  }

  private refreshFlushTimer(): void {
    if (!this.session || this.session.runningSinceMs === null) {
      clearInterval(this.flushTimer);
      this.flushTimer = undefined;
    } else if (!this.flushTimer) {
      this.flushTimer = setInterval(() => this.flushRunningTime(), runningFlushIntervalMs);
      this.flushTimer.unref();
    }
  }

  /** Silently: a library that is read again and again would disturb the game. */
  private flushRunningTime(): void {
    this.enqueue("running-session-flush", async () => {
      if (this.session) await this.countRunningTime(this.session, Date.now());
    });
  }
}
