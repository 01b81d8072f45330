/*
 * Remembers when the relay last answered, grades the connection by that age, and builds heartbeat
 * messages. Callers pass the time in, so acknowledgements and health checks must use the same
 * clock. The event number of the last answer is kept for reporting and has no part in the grade.
 */
import type {
  NetplayClientMessage,
  NetplayEpochs,
  NetplayHeartbeatAckMessage,
  NetplayHeartbeatRuntimeState,
  NetplayNetworkReport,
} from "./room-messages.ts";
import type { RuntimeTelemetryTracker } from "./runtime-telemetry-tracker.ts";

export type NetplayHeartbeatHealth = "fresh" | "stale" | "recoveryTimedOut";

export const defaultHeartbeatPolicy = { recoveryAfterMs: 30_000, staleAfterMs: 15_000 };

interface HeartbeatOptions extends NetplayEpochs {
  latestEventSeq: number;
  localFrame?: number | null;
  network?: NetplayNetworkReport | null;
  runtimeState: NetplayHeartbeatRuntimeState;
  /** Gives what the other options leave open; its counters start anew. */
  telemetry?: RuntimeTelemetryTracker;
}

/** Judges a connection by the age of the relay's last answer. */
export class HeartbeatTracker {
  #lastAckMs: number | null = null;
  #lastAckEventSeq: number | null = null;

  constructor(private readonly policy = defaultHeartbeatPolicy) {}

  markAck({ eventSeq }: Pick<NetplayHeartbeatAckMessage, "eventSeq">, nowMs: number): void {
    this.#lastAckMs = nowMs;
    this.#lastAckEventSeq = eventSeq;
  }

  health(nowMs: number): NetplayHeartbeatHealth {
    // Before the first answer the age counts as 0, so the connection is fresh however long it
    // waits.
    const ageMs = this.#lastAckMs === null ? 0 : nowMs - this.#lastAckMs;
    // The longer limit is tested first, as an age beyond it also exceeds the shorter one. By
    // default 14,999 ms is fresh, 15,000 stale and 30,000 timed out.
    if (ageMs >= this.policy.recoveryAfterMs) return "recoveryTimedOut";
    return ageMs >= this.policy.staleAfterMs ? "stale" : "fresh";
  }

  lastAck() {
    return { eventSeq: this.#lastAckEventSeq, receivedAtMs: this.#lastAckMs };
  }

  heartbeatMessage({
    localFrame,
    network,
    telemetry,
    ...given
  }: HeartbeatOptions): Extract<NetplayClientMessage, { type: "heartbeat" }> {
    // Consumed even when the caller gives both values, so the counters restart with each message
    // that has telemetry. A local frame of 0 is kept; null falls back to the report.
    const report = telemetry?.consume();
    return {
      type: "heartbeat",
      latestEventSeq: given.latestEventSeq,
      localFrame: localFrame ?? report?.localFrame ?? null,
      network: network ?? report?.network ?? null,
      roomEpoch: given.roomEpoch,
      runtimeState: given.runtimeState,
      sessionEpoch: given.sessionEpoch,
    };
  }
}
