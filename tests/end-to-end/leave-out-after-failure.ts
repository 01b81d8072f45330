import { beforeEach } from "vitest";

/** For files whose tests go on from what those before them left: one fault fails one test. */
export function leaveOutAfterFailure(): void {
  beforeEach(({ skip, task }) => {
    const hasFailure = task.file.tasks.some(({ result }) => result?.state === "fail");
    skip(hasFailure, "left out, as an earlier test failed");
  });
}
