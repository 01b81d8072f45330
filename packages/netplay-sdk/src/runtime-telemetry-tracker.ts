/*
 * Keeps two sorts of figures: counts, which add up from one report to the next, and the latest
 * readings of round trip, jitter, prediction and local frame. `consume` takes a report and starts
 * the counts again but leaves the readings, while `snapshot` changes nothing. Counts and readings
 * other than the local frame are forced into range; only a bad local frame throws.
 */
import type { NetplayNetworkReport } from "./room-messages.ts";

export const maxTelemetryValue = 1_000_000;
export const maxLatencyMs = 60_000;

const noCounts = { audioUnderruns: 0, catchUpFrames: 0, lateInputFrames: 0, stallCount: 0 };

/** Gathers what a player tells the relay about its line and its game. */
export class RuntimeTelemetryTracker {
  /** Since the last report. */
  #counts = { ...noCounts };
  #roundTripMs: number | null = null;
  #jitterMs: number | null = null;
  #predictionFrames: number | null = null;
  #localFrame: number | null = null;

  markLocalFrame(frame: number): void {
    if (!Number.isFinite(frame) || frame < 0) {
      throw new Error("Netplay local frame must be a non-negative finite number.");
    }
    // Never goes back until `reset`: after 12.5 it is 12, and a later 11 leaves it there.
    this.#localFrame = Math.max(this.#localFrame ?? 0, Math.floor(frame));
  }

  setPredictionFrames(frames: number | null): void {
    this.#predictionFrames = frames === null ? null : clamp(frames);
  }

  /**
   * The first sample only sets the round trip, the second sets the jitter to their difference, and
   * each later one moves the jitter by a sixteenth of the way.
   */
  recordRoundTrip(ms: number): void {
    const sample = clamp(ms, maxLatencyMs);
    if (this.#roundTripMs !== null) {
      const difference = Math.abs(sample - this.#roundTripMs);
      this.#jitterMs =
        this.#jitterMs === null ? difference : this.#jitterMs + (difference - this.#jitterMs) / 16;
    }
    this.#roundTripMs = sample;
  }

  /**
   * Arrow functions, so that they keep their `this` when handed over as callbacks.
   */
  recordStall = (count = 1) => this.#count("stallCount", count);
  recordCatchUpFrames = (count: number) => this.#count("catchUpFrames", count);
  recordLateInputFrames = (count: number) => this.#count("lateInputFrames", count);
  recordAudioUnderruns = (count = 1) => this.#count("audioUnderruns", count);

  snapshot(): { localFrame: number | null; network: NetplayNetworkReport } {
    return {
      localFrame: this.#localFrame,
      network: {
        ...this.#counts,
        jitterMs: this.#jitterMs === null ? null : Math.round(this.#jitterMs),
        predictionFrames: this.#predictionFrames,
        roundTripMs: this.#roundTripMs,
      },
    };
  }

  consume(): ReturnType<RuntimeTelemetryTracker["snapshot"]> {
    const report = this.snapshot();
    this.#counts = { ...noCounts };
    return report;
  }

  reset(): void {
    this.#counts = { ...noCounts };
    this.#roundTripMs = null;
    this.#jitterMs = null;
    this.#predictionFrames = null;
    this.#localFrame = null;
  }

  #count(name: keyof typeof noCounts, count: number): void {
    // The inner clamp turns a negative or non-finite count into 0, the outer one holds the sum at
    // the largest value.
    this.#counts[name] = clamp(this.#counts[name] + clamp(count));
  }
}

/**
 * Rounds down to a whole number. Infinity gives 0, not `largest`.
 */
function clamp(value: number, largest = maxTelemetryValue): number {
  return Number.isFinite(value) ? Math.min(largest, Math.max(0, Math.floor(value))) : 0;
}
