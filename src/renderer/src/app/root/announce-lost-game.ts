/*
 * Compares each runner status with the one before it and shows a danger toast when a game is lost
 * or runs into an error. The returned function ends the subscription.
 */
import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import { describeRunnerDetail } from "../player/describe-runner-detail.ts";
import type { Application } from "./create-application.ts";

/** Says so when a game ends without having been closed, or can't keep what it saved. */
export function announceLostGame({ runnerStatus, session, toasts }: Application): () => void {
  return runnerStatus.store.subscribe(({ runnerStatusSnapshot: now }, before) => {
    const last = before.runnerStatusSnapshot;
    // Without an earlier session there was no game to lose, and while the session is closing its
    // end is expected.
    if (!now || now === last || !last?.activeSession || session.store.getState().isClosing) return;
    const title = describeLoss(now, last);
    const message = describeRunnerDetail(now);
    if (title) toasts.showToast({ message, title, tone: "danger" });
  });
}

function describeLoss(now: RunnerStatusSnapshot, last: RunnerStatusSnapshot): string | undefined {
  if (now.activeSession) {
    // Only the step into "error" counts, so further snapshots in that phase don't repeat the
    // toast.
    return now.phase === "error" && last.phase !== "error" ? "The game has a problem" : undefined;
  }
  return now.phase === "ready" || now.phase === "loading" ? undefined : "The game has ended";
}
