/*
 * A one-second timer runs a callback, then asks the tracker for the health and reports it only
 * when it differs from the last one. Send times wait in a queue, and an ack takes the oldest of
 * them to work out a round trip. `start` empties that queue, so what was marked before it is
 * forgotten.
 */
import type {
  HeartbeatTracker,
  NetplayHeartbeatAckMessage,
  NetplayHeartbeatHealth,
  RuntimeTelemetryTracker,
} from "@retrovane/netplay-sdk";

const intervalMs = 1_000;
const maxUnansweredHeartbeats = 8;

const freshHeartbeatAck: NetplayHeartbeatAckMessage = {
  eventSeq: 0,
  roomEpoch: 0,
  sessionEpoch: 0,
  type: "heartbeatAck",
};

interface HeartbeatReactions {
  onHealthChanged(health: NetplayHeartbeatHealth): void;
  onTick(): void;
}

/** Tells every second that we are there, and notices when the relay no longer answers. */
export class DesktopNetplayHeartbeatService {
  private interval: NodeJS.Timeout | undefined;
  private lastHealth: NetplayHeartbeatHealth = "fresh";
  /** Of those without an answer, the oldest first. */
  private heartbeatSentAtMsQueue: number[] = [];

  constructor(
    private readonly heartbeatTracker: HeartbeatTracker,
    private readonly runtimeTelemetryTracker: RuntimeTelemetryTracker,
  ) {}

  start({ onHealthChanged, onTick }: HeartbeatReactions): void {
    this.stop();
    this.heartbeatSentAtMsQueue = [];
    this.runtimeTelemetryTracker.reset();
    this.lastHealth = "fresh";
    // An invented ack gives the tracker a time to count from before the relay has sent one.
    this.heartbeatTracker.markAck(freshHeartbeatAck, performance.now());
    this.interval = setInterval(() => {
      onTick();
      const health = this.heartbeatTracker.health(performance.now());
      if (health === this.lastHealth) return;
      this.lastHealth = health;
      onHealthChanged(health);
    }, intervalMs);
    // Without this the timer alone would keep the process running.
    this.interval.unref();
  }

  markHeartbeatSent(): void {
    this.heartbeatSentAtMsQueue.push(performance.now());
    // A ninth waiting time pushes out the oldest, so at most eight are kept.
    if (this.heartbeatSentAtMsQueue.length > maxUnansweredHeartbeats) {
      this.heartbeatSentAtMsQueue.shift();
    }
  }

  markAck(message: NetplayHeartbeatAckMessage): void {
    const now = performance.now();
    // An ack with nothing waiting records no round trip but still reaches the tracker.
    const sentAtMs = this.heartbeatSentAtMsQueue.shift();
    if (sentAtMs !== undefined) {
      this.runtimeTelemetryTracker.recordRoundTrip(Math.max(0, Math.round(now - sentAtMs)));
    }
    this.heartbeatTracker.markAck(message, now);
  }

  stop(): void {
    clearInterval(this.interval);
  }
}
