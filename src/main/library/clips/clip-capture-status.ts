/*
 * Holds the latest clip capture status in memory and passes each update on to its listeners.
 * refreshClipCaptureStatus fetches a status from the runner and feeds it in through update.
 */
import {
  type ClipCaptureStatusSnapshot,
  idleClipCaptureStatusSnapshot,
} from "@retrovane/shared/emulation";
import { ListenerSet } from "../../listener-set.ts";
import type { RunnerProcessManager } from "../../runner/runner-process-manager.ts";

/** The latest clip capture status that the runner reported. */
export class DesktopClipCaptureStatusService {
  private snapshot = idleClipCaptureStatusSnapshot;
  private readonly listeners = new ListenerSet<ClipCaptureStatusSnapshot>();

  getSnapshot(): ClipCaptureStatusSnapshot {
    return this.snapshot;
  }

  subscribe(listener: (snapshot: ClipCaptureStatusSnapshot) => void): () => void {
    return this.listeners.add(listener);
  }

  update(snapshot: ClipCaptureStatusSnapshot): void {
    // Stored first, so that a listener that calls getSnapshot gets the new status.
    this.snapshot = snapshot;
    this.listeners.notify(snapshot);
  }
}

/** Asks the runner; what it says of a game that has ended meanwhile is dropped. */
export async function refreshClipCaptureStatus({
  desktopClipCaptureStatusService,
  runnerProcessManager,
}: {
  desktopClipCaptureStatusService: DesktopClipCaptureStatusService;
  runnerProcessManager: RunnerProcessManager;
}): Promise<void> {
  const findSessionId = () => runnerProcessManager.getStatusSnapshot().activeSession?.sessionId;
  const sessionId = findSessionId();
  const status = await runnerProcessManager.getClipCaptureStatusSnapshot();
  // If game a was running at the request and game b or none is now, the answer is dropped. Without
  // a game both times the ids are equal, so the status is taken.
  if (findSessionId() === sessionId) desktopClipCaptureStatusService.update(status);
}
