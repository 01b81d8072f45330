/*
 * Polls the runner until the launched game has a session with a moving picture, or throws. There
 * are up to 40 polls with 250 ms after each, about 10 seconds plus the time the requests take.
 */
import type {
  FramePresentationEventPayload,
  RunnerActiveSession,
  RunnerStatusSnapshot,
} from "@retrovane/shared/emulation";

const launchSessionPollIntervalMs = 250;
const launchSessionPollAttempts = 40;
const requiredLaunchFrameCount = 2;

interface LaunchWait {
  getLatestFrame(): Pick<FramePresentationEventPayload, "frameIndex" | "sessionId"> | undefined;
  /** A hidden window gets no frames. */
  isPageHidden(): boolean;
  libraryGameId: string;
  refreshRunnerStatusSnapshot(): Promise<RunnerStatusSnapshot>;
}

/** Gives the game's session once its picture moves. */
export async function waitForLobbyLaunchSession({
  getLatestFrame,
  isPageHidden,
  libraryGameId,
  refreshRunnerStatusSnapshot,
}: LaunchWait): Promise<RunnerActiveSession> {
  // A set, because the same frame may be seen in several polls: indexes 7, 7, 8 give sizes 1, 1,
  // 2, so the third poll succeeds.
  const frameIndexes = new Set<number>();
  let session: RunnerActiveSession | undefined;
  for (let attempt = 0; attempt < launchSessionPollAttempts; attempt++) {
    // Read before session is overwritten, to tell a session that vanished from one that hasn't
    // come yet.
    const wasThere = session !== undefined;
    const { activeSession } = await refreshRunnerStatusSnapshot();
    session = activeSession?.gameId === libraryGameId ? activeSession : undefined;
    if (session) {
      const frame = getLatestFrame();
      if (frame?.sessionId === session.sessionId) frameIndexes.add(frame.frameIndex);
      if (isPageHidden() || frameIndexes.size >= requiredLaunchFrameCount) return session;
    } else if (wasThere) {
      break; // the player has closed it
    }
    await new Promise((resolve) => setTimeout(resolve, launchSessionPollIntervalMs));
  }
  throw new Error(
    session
      ? "The selected game started but did not render frames."
      : "The selected game did not finish launching.",
  );
}
