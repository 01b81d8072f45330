/*
 * Counts the wake locks that a page really takes while blockers start and stop in the main
 * process. The page's request function is wrapped first, so that each lock it obtains lands in a
 * list that the test can read.
 */
import { expect, test } from "vitest";
import { powerSaveBlocker } from "./index.ts";
import { inPage, useTestWindows } from "./testing/test-window.ts";

const windows = useTestWindows();

test("the display is kept awake until the last blocker stops", async () => {
  const window = await windows.open();
  await inPage(
    window,
    `{
      globalThis.locks = [];
      const { request } = WakeLock.prototype;
      WakeLock.prototype.request = async function (type) {
        const lock = await request.call(this, type);
        locks.push(lock);
        return lock;
      };
    }`,
  );
  const lockStates = () => inPage(window, "locks.map((lock) => lock.released)");

  const first = powerSaveBlocker.start("prevent-display-sleep");
  const second = powerSaveBlocker.start("prevent-display-sleep");
  // One entry for two blockers: the second start only tells the page "true" again.
  await expect.poll(lockStates).toEqual([false]);

  powerSaveBlocker.stop(first);
  expect(powerSaveBlocker.isStarted(second)).toBe(true);
  expect(await lockStates()).toEqual([false]);

  powerSaveBlocker.stop(second);
  // The lock's release reaches the page later than stop returns, hence the polling.
  await expect.poll(lockStates).toEqual([true]);
});
