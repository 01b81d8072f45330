/*
 * Subscribes to the runner's events and hands them on: input frames, reached pauses and state
 * hashes go to the relay, stalls go to the state store, and a vanished session goes to the room.
 * What is meant for the relay passes only while the room's own session is playing or paused. The
 * room's context is read anew at each event, so a session id that is set after connecting counts
 * as well.
 */
import type { RunnerActiveSession, RunnerEvents } from "@retrovane/shared/emulation";
import { requireDesktopNetplayControllerRuntimePolicy } from "@retrovane/shared/netplay";
import type {
  RunnerNetplayStatus,
  RunnerProcessManager,
} from "../../runner/runner-process-manager.ts";
import type { DesktopNetplayRoom } from "./netplay-room.ts";

/** Carries what a room's game tells to the relay, and to the page. */
export class DesktopNetplayRunnerEventBridge {
  constructor(private readonly room: DesktopNetplayRoom) {}

  /** Gives the function that ends it. */
  connect(runner: RunnerProcessManager): () => void {
    // The returned functions are kept, since they are the way to end the subscriptions; a bridge
    // that isn't ended would go on acting for its old room.
    const unsubscribes = [
      runner.subscribe(({ activeSession }) => this.noticeExit(activeSession)),
      runner.subscribeToNetplayInputFrames((event) => this.relayInputFrame(event)),
      runner.subscribeToNetplayPauseReached((event) => this.relayPauseReached(event)),
      runner.subscribeToNetplayStateHashes((event) => this.relayStateHash(event)),
      runner.subscribeToNetplayStatus((event) => this.showStatus(event)),
    ];
    return () => {
      for (const unsubscribe of unsubscribes) unsubscribe();
    };
  }

  private relayInputFrame({ input, sessionId }: RunnerEvents["netplayLocalInputFrame"]): void {
    if (!this.isOfPlayedGame(sessionId)) return;
    // The clock and telemetry learn of the frame before it is sent.
    this.room.telemetry.markLocalInputFrame(input.frame);
    this.room.sendInputFrame(input);
  }

  private relayPauseReached(event: RunnerEvents["netplaySessionPauseReached"]): void {
    if (!this.isOfPlayedGame(event.sessionId)) return;
    const { pausedAtFrame, sequence } = event;
    this.room.post({ pausedAtFrame, sequence, type: "sessionPauseReached" });
  }

  private relayStateHash({ frame, sessionId, sha256 }: RunnerEvents["netplayStateHash"]): void {
    const { context, telemetry } = this.room;
    if (!this.isOfPlayedGame(sessionId)) return;
    const { stateHash } = requireDesktopNetplayControllerRuntimePolicy({
      coreId: context.coreId,
      platformId: context.libraryGame.systemId,
    });
    // Frames before the policy's first one are dropped before the reporter is asked, so it doesn't
    // hear of them.
    if (!stateHash.enabled || frame < stateHash.firstReportFrame) return;
    if (!telemetry.stateHashReporter.shouldReport(frame)) return;
    const epochs = this.room.resolveEpochs();
    this.room.post(telemetry.stateHashReporter.stateHashMessage({ ...epochs, frame, sha256 }));
  }

  private showStatus({ payload, type }: RunnerNetplayStatus): void {
    // Here the session alone decides, not the room's status as in isOfPlayedGame.
    if (payload.sessionId !== this.room.context.netplaySessionId) return;
    if (type === "stalled") this.room.telemetry.runtimeTelemetryTracker.recordStall();
    this.room.state.update((snapshot) => {
      if (type === "stalled") return { ...snapshot, phase: "stalled" };
      // Any status other than a stall ends a stall, but it doesn't touch other phases such as
      // "recovering".
      return snapshot.phase === "stalled" ? { ...snapshot, phase: "playing" } : snapshot;
    });
  }

  private noticeExit(activeSession: RunnerActiveSession | null): void {
    const { netplaySessionId } = this.room.context;
    // While no session id is set, a runner without a game is no exit. Afterwards both an empty
    // runner and another game's session count as one.
    if (netplaySessionId !== null && activeSession?.sessionId !== netplaySessionId) {
      void this.room.handleLocalSessionExited();
    }
  }

  private isOfPlayedGame(sessionId: string): boolean {
    const status = this.room.state.getSnapshot().room?.status;
    return (
      sessionId === this.room.context.netplaySessionId &&
      (status === "playing" || status === "paused")
    );
  }
}
