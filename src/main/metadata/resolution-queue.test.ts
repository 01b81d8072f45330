/*
 * Runs the queue on fake timers with a settings read that always rejects, so each batch fails and
 * the retry schedule shows. The calls of getSettings stand for the attempts.
 */
import type { LibraryMetadataProgressSnapshot } from "@retrovane/shared/library";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { MetadataBatchDependencies } from "./batch-resolver.ts";
import { DesktopLibraryMetadataResolutionQueue } from "./resolution-queue.ts";

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function createQueue() {
  const getSettings = vi.fn(async () => Promise.reject(new Error("offline")));
  const queue = new DesktopLibraryMetadataResolutionQueue({
    appSettings: { getSettings },
  } as unknown as MetadataBatchDependencies);
  return { getSettings, queue };
}

it("tries a failed batch again after 1, 3 and 8 seconds, and then gives up", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  warn.mockClear();
  const { getSettings, queue } = createQueue();
  const seen: LibraryMetadataProgressSnapshot[] = [];
  queue.subscribeToProgress((progress) => seen.push(progress));
  queue.enqueueLibraryGameIds(["a"]);
  // Added up, the steps stop one millisecond short of each wait and then reach it: 999 ms shows
  // one try, 1,000 ms two. The last 60 seconds prove that no fifth try follows.
  const triesAfter = [0, 999, 1, 2_999, 1, 7_999, 1, 60_000];
  const tries: number[] = [];
  for (const ms of triesAfter) {
    await vi.advanceTimersByTimeAsync(ms);
    tries.push(getSettings.mock.calls.length);
  }
  expect(tries).toEqual([1, 1, 2, 2, 3, 3, 4, 4]);
  expect(warn).toHaveBeenCalledOnce();
  // The last notice is already the idle snapshot, which has no counts of this run; the one before
  // it still carries them.
  expect(seen.at(-2)).toMatchObject({ failedCount: 1, totalCount: 1 });
  expect(queue.getProgressSnapshot().phase).toBe("idle");
});

it("has each game once, and begins with the first alone", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { queue } = createQueue();
  queue.enqueueLibraryGameIds(["a", "b", "a", "c"]);
  // "a" is taken at once, before "b" and "c" are added, and the second "a" is refused.
  expect(queue.getProgressSnapshot()).toMatchObject({
    batchSize: 1,
    queuedCount: 2,
    totalCount: 3,
  });
  await vi.advanceTimersByTimeAsync(0);
  expect(queue.getProgressSnapshot()).toMatchObject({ phase: "retrying", retryCount: 3 });
  // "b" waits for its retry timer, so it is not counted a second time.
  queue.enqueueLibraryGameIds(["b"]);
  expect(queue.getProgressSnapshot().totalCount).toBe(3);
});
