import { randomUUID } from "node:crypto";
import type { DesktopNetplayRoom } from "./netplay-room.ts";

/**
 * Asks the relay to pause and resume the game for everyone, at one frame. A request that is lost with
 * the line isn't a failure: the page asks again once the room plays.
 */
export class DesktopNetplayPauseRequestController {
  /** Of a resume that was wanted before there was a pause to end. */
  private pendingResumeReason: string | null = null;

  constructor(private readonly room: DesktopNetplayRoom) {}

  requestPause(reason: string): void {
    this.pendingResumeReason = null;
    this.room.post({
      localFrame: this.room.telemetry.getLatestLocalInputFrame(),
      reason,
      requestId: randomUUID(),
      type: "requestSessionPause",
    });
  }

  requestResume(reason: string): void {
    this.pendingResumeReason = reason;
    this.flushPendingSessionResume();
  }

  /** After each message of the room, which may have brought the pause. */
  flushPendingSessionResume(): void {
    const reason = this.pendingResumeReason;
    const pause = this.room.state.getSnapshot().room?.pause;
    if (reason === null || !pause) return;
    this.pendingResumeReason = null;
    this.room.post({
      reason,
      requestId: randomUUID(),
      sequence: pause.sequence,
      type: "requestSessionResume",
    });
  }

  /** A new session knows nothing of the pause that was to end. */
  clearPendingResume(): void {
    this.pendingResumeReason = null;
  }
}
