/*
 * Puts the state of the metadata lookup and of the player into words, and the lookup also into a
 * percentage. The label and the detail of the player take the same status and launch error and
 * must sort them into the same cases, so a change to one usually needs the other changed too. In
 * both, a launch error outranks whatever the runner reports.
 */
import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import type { LibraryMetadataProgressSnapshot } from "@retrovane/shared/library";
import { debianCorePackages } from "@retrovane/shared/platform";
import { describeRunnerDetail } from "../player/describe-runner-detail.ts";

type RunnerStatus = RunnerStatusSnapshot | undefined;

export function getMetadataProgressText(progress: LibraryMetadataProgressSnapshot): string {
  const { activeTitle, completedCount, failedCount, phase, retryCount, totalCount } = progress;
  // While it waits, the text tells only how many games will be tried again; the other counts are
  // left out.
  if (phase === "retrying") {
    const games = retryCount === 1 ? "game" : "games";
    return `Waiting to retry artwork or metadata for ${retryCount} ${games}.`;
  }
  const subject = activeTitle ? ` for ${activeTitle}` : "";
  // Failed games count as done, otherwise a lookup with failures could never reach its total.
  const done = completedCount + failedCount;
  return `Fetching artwork and metadata${subject}. ${done} / ${totalCount} games.`;
}

export function getMetadataProgressValue(progress: LibraryMetadataProgressSnapshot): number {
  const { completedCount, failedCount, totalCount } = progress;
  // Nothing to look up would mean a division by zero.
  if (totalCount <= 0) return 0;
  // The cap holds the value at 100 if the counts run ahead of the total.
  return Math.min(100, Math.round(((completedCount + failedCount) / totalCount) * 100));
}

/** A runner that was stopped while nobody played starts with the next game. */
const isReady = (status: RunnerStatus) => status?.phase === "ready" || status?.phase === "stopped";

/** Before it has answered, and while it rests, a runner names no consoles either. */
const hasNoCores = (status: RunnerStatus) =>
  status?.phase === "ready" && status.supportedPlatformIds.length === 0;

export function getLibraryStatusLabel(
  status: RunnerStatus,
  launchErrorMessage: string | undefined,
): "Attention" | "Loading" | "Ready" | "Starting" {
  // A runner without cores also has the phase "ready", so this has to be decided before isReady is
  // asked.
  const isUnable = status?.phase === "error" || status?.phase === "missing" || hasNoCores(status);
  if (launchErrorMessage || isUnable) return "Attention";
  if (isReady(status)) return "Ready";
  return status?.phase === "loading" ? "Loading" : "Starting";
}

export function getLibraryStatusDetail(
  status: RunnerStatus,
  launchErrorMessage: string | undefined,
  platform: string,
): string {
  if (launchErrorMessage) return launchErrorMessage;
  // Before isReady for the same reason as in the label: the phase alone would read "Ready to
  // play."
  if (hasNoCores(status)) {
    const remedy = `Install with: sudo apt-get install ${debianCorePackages.join(" ")}`;
    // The command is for Debian's packages, so it is added on Linux only.
    return `No emulator cores are installed.${platform === "linux" ? ` ${remedy}` : ""}`;
  }
  if (isReady(status)) return "Ready to play.";
  if (status?.phase === "missing") return "The player is missing. Install Retrovane again.";
  // Where it starts from is of no interest.
  if (!status?.detail || status.phase === "starting") return "Preparing the player.";
  // What gets here has a detail worth showing, such as an error; "NO_CORE: The runner ended." is
  // shown without its code.
  return describeRunnerDetail(status);
}
