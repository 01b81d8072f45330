import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";

/** Without the runner's own name for a failure, or the code of its end. */
export function describeRunnerDetail({ detail }: RunnerStatusSnapshot): string {
  if (detail.startsWith("Runner exited")) {
    return "The emulator stopped by itself. What the game had saved is kept.";
  }
  return detail.replace(/^[A-Z_]+: /, "");
}
