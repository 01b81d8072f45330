/*
 * Sends commands to the runner on behalf of one room, after looking up whether the active session
 * is still the room's own. Most of them treat a missing session as done and a refusal as something
 * to survive; autosave lets its failure through to the caller.
 */
import { autosaveSaveStateSlotId, type RunnerActiveSession } from "@retrovane/shared/emulation";
import type { RunnerProcessManager } from "../../runner/runner-process-manager.ts";
import type { DesktopNetplayRoomContext } from "./room-context.ts";

/** The game that the runner plays for a room. One that is gone, or replaced, is left alone. */
export class DesktopNetplayRunnerSessionController {
  constructor(
    private readonly context: DesktopNetplayRoomContext,
    private readonly runner: RunnerProcessManager,
  ) {}

  findActiveSession(): RunnerActiveSession | null {
    const { activeSession } = this.runner.getStatusSnapshot();
    // Without an active session this compares undefined with null, which differ, so the result is
    // null even before the room has a session id.
    return activeSession?.sessionId === this.context.netplaySessionId ? activeSession : null;
  }

  requireActiveSession(): RunnerActiveSession {
    const session = this.findActiveSession();
    if (!session) throw new Error("No active emulator session is available for netplay.");
    return session;
  }

  async leaveNetplayMode(): Promise<void> {
    await this.tryToRun("stopNetplayMode");
  }

  async suspend(): Promise<void> {
    // Netplay mode ends before the pause, and the pause is tried even when the runner refused the
    // first command.
    await this.leaveNetplayMode();
    await this.pause();
  }

  async pause(): Promise<void> {
    await this.tryToRun("pause");
  }

  /** Into the slot from which the next room can go on. */
  async autosave(): Promise<void> {
    const session = this.findActiveSession();
    if (!session) return;
    const { sessionId } = session;
    await this.runner.saveState({ sessionId, slotId: autosaveSaveStateSlotId });
  }

  async close(): Promise<void> {
    // Force is used only when closeRom was refused for the room's own session. If that session is
    // gone, tryToRun gives true, and another game isn't stopped.
    if (!(await this.tryToRun("closeRom"))) this.runner.forceStop();
  }

  /** False when the runner refuses. */
  private async tryToRun(command: "closeRom" | "pause" | "stopNetplayMode"): Promise<boolean> {
    const session = this.findActiveSession();
    if (!session) return true;
    return this.runner[command]({ sessionId: session.sessionId }).then(
      () => true,
      () => false,
    );
  }
}
