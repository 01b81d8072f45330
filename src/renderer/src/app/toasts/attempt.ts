import { describeFailure } from "../../plain-failures.ts";
import type { DesktopToast, ShowToast } from "./toast-queue.ts";

type Success = Pick<DesktopToast, "message" | "title">;

/** Runs what the user asked for, and tells how it went. Gives whether it went well. */
export async function attempt(
  showToast: ShowToast,
  failureTitle: string,
  action: () => Promise<Success | undefined> | Promise<void>,
): Promise<boolean> {
  try {
    const done = await action();
    if (done) showToast({ ...done, tone: "success" });
    return true;
  } catch (error) {
    showToast({ message: describeFailure(error), title: failureTitle, tone: "danger" });
    return false;
  }
}
