import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import type { EmulatorSession } from "../session/emulator-session.ts";

/** What Menu does until it opens one. */
export function togglePause(
  { pauseSessionForMenu, resumeSession }: EmulatorSession,
  session: RunnerActiveSession | undefined,
): void {
  if (!session) return;
  const toggle = session.runState === "paused" ? resumeSession : pauseSessionForMenu;
  toggle(session.sessionId).catch(() => {}); // the runner's status tells how it stands
}
