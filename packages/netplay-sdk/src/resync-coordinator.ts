/*
 * Tracks one resync from the message that calls for it to its completion or failure. `apply`
 * starts it and settles who sends the snapshot and who loads it; the `mark` methods then move the
 * phase as the caller reports progress, and the `should` methods derive the next action from phase
 * and role. Each change puts a new object in place of the old one, so a state read earlier from
 * `current` stays as it was.
 */
import type { NetplayResyncMessage, NetplayStateHashMismatch } from "./room-messages.ts";

export type NetplayResyncPhase =
  | "requested"
  | "pausing"
  | "waitingForCompatibility"
  | "snapshotNeeded"
  | "snapshotSending"
  | "snapshotReceiving"
  | "loadingSnapshot"
  | "waitingForReady"
  | "complete"
  | "failed";

export interface NetplayResyncState {
  assignedPlayerIndex: number | null;
  eventSeq: number;
  failureReason?: string;
  hostPlayerIndex: number | null;
  mismatch?: NetplayStateHashMismatch;
  mustLoadSnapshot: boolean;
  mustSendSnapshot: boolean;
  phase: NetplayResyncPhase;
  reason: "stateHashMismatch" | "recovery";
  requestedAtMs: number;
  role: "host" | "guest" | "unknown";
  roomEpoch: number;
  sessionEpoch: number;
  updatedAtMs: number;
}

/** Follows the players on their way back to one state, and tells this one what comes next. */
export class ResyncCoordinator {
  #resync: NetplayResyncState | null = null;

  current(): NetplayResyncState | null {
    return this.#resync;
  }

  /**
   * Starts over from "requested" whatever was under way, dropping the earlier phase, mismatch and
   * failure reason.
   */
  apply(
    message: NetplayResyncMessage,
    {
      assignedPlayerIndex = null,
      nowMs = Date.now(),
    }: { assignedPlayerIndex?: number | null; nowMs?: number } = {},
  ): void {
    const { eventSeq, room, roomEpoch, sessionEpoch } = message;
    const hostPlayerIndex = room.players.find(({ role }) => role === "host")?.playerIndex ?? null;
    // With the host at 0, player 1 becomes a guest and player 0 the host. If either index is null
    // the role is "unknown", and `isHost` is false, so such a player loads a snapshot and never
    // sends one.
    const isKnown = assignedPlayerIndex !== null && hostPlayerIndex !== null;
    const isHost = isKnown && assignedPlayerIndex === hostPlayerIndex;
    this.#resync = {
      assignedPlayerIndex,
      eventSeq,
      hostPlayerIndex,
      ...(message.type === "stateHashMismatch" && { mismatch: message.mismatch }),
      mustLoadSnapshot: !isHost,
      mustSendSnapshot: isHost,
      phase: "requested",
      reason: message.type === "stateHashMismatch" ? "stateHashMismatch" : "recovery",
      requestedAtMs: nowMs,
      role: isHost ? "host" : isKnown ? "guest" : "unknown",
      roomEpoch,
      sessionEpoch,
      updatedAtMs: nowMs,
    };
  }

  /**
   * No order is enforced: a mark moves to its phase from whichever one is held, so the caller must
   * report steps as they happen. Sending and loading both end in "waitingForReady", where host and
   * guest meet.
   */
  markPausing = (nowMs?: number) => this.#enter("pausing", nowMs);
  markCompatibilitySent = (nowMs?: number) => this.#enter("waitingForCompatibility", nowMs);
  markSnapshotNeeded = (nowMs?: number) => this.#enter("snapshotNeeded", nowMs);
  markSnapshotSendStarted = (nowMs?: number) => this.#enter("snapshotSending", nowMs);
  markSnapshotSendComplete = (nowMs?: number) => this.#enter("waitingForReady", nowMs);
  markSnapshotReceiveStarted = (nowMs?: number) => this.#enter("snapshotReceiving", nowMs);
  markSnapshotLoadStarted = (nowMs?: number) => this.#enter("loadingSnapshot", nowMs);
  markSnapshotLoadComplete = (nowMs?: number) => this.#enter("waitingForReady", nowMs);
  markComplete = (nowMs?: number) => this.#enter("complete", nowMs);

  markFailed(failureReason: string, nowMs?: number): void {
    // Entering a phase strips the failure reason, so the new one has to be added afterwards.
    this.#enter("failed", nowMs);
    if (this.#resync) this.#resync = { ...this.#resync, failureReason };
  }

  shouldPauseEmulation(): boolean {
    return this.#resync !== null && !this.#isIn("complete", "failed");
  }

  /**
   * True until the first mark, so it must be read before `markPausing`.
   */
  shouldClearPredictionBuffers(): boolean {
    return this.#isIn("requested");
  }

  shouldSendHostSnapshot(): boolean {
    return this.#resync?.mustSendSnapshot === true && this.#isIn("snapshotNeeded");
  }

  /**
   * Covers the wait before the first chunk and the transfer itself; it ends once loading starts.
   */
  shouldWaitForSnapshot(): boolean {
    return (
      this.#resync?.mustLoadSnapshot === true && this.#isIn("snapshotNeeded", "snapshotReceiving")
    );
  }

  shouldRequestCompatibility(): boolean {
    return this.#isIn("requested", "pausing", "waitingForCompatibility");
  }

  shouldSendReady(): boolean {
    return this.#isIn("waitingForReady");
  }

  clear(): void {
    this.#resync = null;
  }

  reset(): void {
    this.clear();
  }

  #isIn(...phases: NetplayResyncPhase[]): boolean {
    return this.#resync !== null && phases.includes(this.#resync.phase);
  }

  #enter(phase: NetplayResyncPhase, nowMs = Date.now()): void {
    // After `clear`, a late mark is dropped and can't bring a finished resync back.
    if (!this.#resync) return;
    // Leaves the old failure reason behind, so a resync that goes on after "failed" doesn't still
    // carry it.
    const { failureReason: _earlier, ...resync } = this.#resync;
    this.#resync = { ...resync, phase, updatedAtMs: nowMs };
  }
}
