/*
 * Thins out input samples so that the runner gets at most one per scheduled flush. `push`
 * overwrites the waiting sample and schedules a flush if none is due, the flush stamps and writes
 * what is waiting by then, and `drop` cancels both.
 */
import type { RunnerInputStatePayload, SetInputStatePayload } from "@retrovane/shared/emulation";

const coalesceLogIntervalMs = 2_000;

/** Holds the newest input sample and writes it on the next turn of the event loop. */
export class LatestInputState {
  private pending: Omit<RunnerInputStatePayload, "mainForwardedAtEpochMs"> | null = null;
  private scheduledWrite: NodeJS.Immediate | null = null;
  private coalescedCount = 0;
  private lastCoalesceLogAtMs = 0;

  constructor(
    private readonly write: (payload: RunnerInputStatePayload) => void,
    private readonly debugLoggingEnabled: boolean,
  ) {}

  push(payload: SetInputStatePayload): void {
    // Three pushes before a flush count 2 here and lead to one write, with the third sample.
    if (this.pending) this.coalescedCount += 1;
    this.pending = { ...payload, mainReceivedAtEpochMs: Date.now() };
    // `??=` keeps a flush that is already scheduled, which will read the newest sample when it
    // runs.
    this.scheduledWrite ??= setImmediate(() => this.flushPendingInputState());
  }

  drop(): void {
    if (this.scheduledWrite) clearImmediate(this.scheduledWrite);
    this.scheduledWrite = null;
    this.pending = null;
  }

  private flushPendingInputState(): void {
    const sample = this.pending;
    // Both fields are cleared before the write, so a push made during it schedules a new flush.
    this.scheduledWrite = null;
    this.pending = null;
    if (!sample) return;
    this.logCoalescedSamples();
    this.write({ ...sample, mainForwardedAtEpochMs: Date.now() });
  }

  private logCoalescedSamples(): void {
    const count = this.coalescedCount;
    // The count starts over even when nothing is logged, so a logged number covers a single flush.
    this.coalescedCount = 0;
    if (!this.debugLoggingEnabled || count === 0) return;
    if (Date.now() - this.lastCoalesceLogAtMs < coalesceLogIntervalMs) return;
    this.lastCoalesceLogAtMs = Date.now();
    console.info(
      `[retrovane-input] coalesced stale input payloads before runner write: count=${count}`,
    );
  }
}
