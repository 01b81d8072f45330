import { randomUUID } from "node:crypto";
import type { DesktopNetplayRoom } from "./netplay-room.ts";

/** Asks the relay to pause and resume the game for everyone, at one frame. */
export class DesktopNetplayPauseRequestController {
  /** Of a resume that was wanted before there was a pause to end. */
  private pendingResumeReason: string | null = null;

  constructor(private readonly room: DesktopNetplayRoom) {}

  async requestPause(reason: string): Promise<void> {
    this.pendingResumeReason = null;
    await this.room.send({
      localFrame: this.room.telemetry.getLatestLocalInputFrame(),
      reason,
      requestId: randomUUID(),
      type: "requestSessionPause",
    });
  }

  async requestResume(reason: string): Promise<void> {
    this.pendingResumeReason = reason;
    await this.flushPendingSessionResume();
  }

  /** After each message of the room, which may have brought the pause. */
  async flushPendingSessionResume(): Promise<void> {
    const reason = this.pendingResumeReason;
    const pause = this.room.state.getSnapshot().room?.pause;
    if (reason === null || !pause) return;
    this.pendingResumeReason = null;
    await this.room.send({
      reason,
      requestId: randomUUID(),
      sequence: pause.sequence,
      type: "requestSessionResume",
    });
  }
}
