import { readFileSync } from "node:fs";
import path from "node:path";
import { setImmediate } from "node:timers/promises";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import { defaultDesktopAudioVideoSettingsSnapshot as settings } from "@retrovane/shared/settings";
import { app, protocol } from "electron";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import type { DesktopServices } from "../create-services.ts";
import { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import { JsonRecordFile } from "../persistence/json-record-file.ts";
import { DesktopGameplayPowerSaveBlocker } from "../power/gameplay-power-save-blocker.ts";
import { DesktopDisplayModeService } from "../settings/display-mode.ts";
import { FakeWindow } from "../windows/testing/fake-window.ts";
import { startLibraryWork } from "./background-work.ts";
import { registerApplicationLifecycle } from "./lifecycle.ts";

// Everything else of the module stays as it is, so that the code under test and the tests share
// one app object, whose events can be sent by hand.
vi.mock("electron", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  BrowserWindow: (await import("../windows/testing/fake-window.ts")).FakeWindow,
}));
vi.mock("../ipc/answer-page.ts", () => ({ answerPage: () => {} }));
vi.mock("../ipc/tell-page.ts", () => ({ tellPage: () => {} }));
// The real background work would need far more services than start supplies. The library's part is
// a spy because one test checks when it is called.
vi.mock("./background-work.ts", () => ({
  startBackgroundWork: () => {},
  startLibraryWork: vi.fn(),
}));

const quit = vi.spyOn(app, "quit");
const error = vi.spyOn(console, "error");
const runner = {
  farewell: Promise.resolve(),
  startIfPresent: vi.fn(),
  stop: vi.fn(),
  subscribe: vi.fn((_listener: (status: RunnerStatusSnapshot) => void) => () => {}),
};

/**
 * Both are filled in while the application starts or quits; until then, calling them does nothing.
 */
let finishLeavingRoom = () => {};
let showLibrary = () => {};

/**
 * Registers the lifecycle with the fewest services that it needs here, hence the cast. The blocker
 * is returned so that a test can spy on it.
 */
function start(): DesktopGameplayPowerSaveBlocker {
  const desktopGameplayPowerSaveBlocker = new DesktopGameplayPowerSaveBlocker();
  registerApplicationLifecycle({
    desktopAudioVideoSettingsService: { getSettings: async () => settings },
    desktopDisplayModeService: new DesktopDisplayModeService(),
    desktopGameplayPowerSaveBlocker,
    desktopLibrarySnapshotService: {
      firstShown: new Promise<void>((resolve) => {
        showLibrary = resolve;
      }),
      getSnapshot: async () => {},
      // Resolves firstShown, just as the test does when it calls showLibrary itself.
      noteShown: () => showLibrary(),
    },
    desktopManagedLibraryPathResolver: new DesktopManagedLibraryPathResolver(),
    desktopNetplayCoordinator: {
      // Stays pending until the test calls finishLeavingRoom, which holds the quit at the point
      // where the room is being left.
      leaveRoom: () =>
        new Promise<void>((resolve) => {
          finishLeavingRoom = resolve;
        }),
    },
    runnerProcessManager: runner,
  } as unknown as DesktopServices);
  return desktopGameplayPowerSaveBlocker;
}

beforeEach(() => {
  FakeWindow.closeAll();
  vi.clearAllMocks();
  // Without this, a quit would end the test process.
  quit.mockImplementation(() => {});
  error.mockImplementation(() => {});
  vi.spyOn(protocol, "handle").mockImplementation(() => {});
});

// The app object outlives each test. Handlers left from an earlier start would answer the next
// test's events as well, and the counts of listeners would be wrong.
afterEach(() => {
  const events = ["activate", "before-quit", "second-instance", "will-quit", "window-all-closed"];
  for (const event of events) app.removeAllListeners(event);
});

it("at a quit in mid-play, ends the runner and closes without asking the page", async () => {
  const blocker = start();
  // The listener for "activate" appears late in the start, so its presence tells that the window
  // can be used.
  await expect.poll(() => app.listenerCount("activate")).toBe(1);
  const [window] = FakeWindow.getAllWindows() as [FakeWindow];
  window.webContents.emit("did-finish-load");
  const stopBlocker = vi.spyOn(blocker, "stop");
  // An ordinary close is held back at first; after "before-quit" the same call goes through.
  expect(window.close()).toBe(false);
  app.emit("before-quit", {});
  expect(window.close()).toBe(true);
  expect(runner.stop).not.toHaveBeenCalled(); // a room's game saves its last state first
  finishLeavingRoom();
  // The runner is stopped only now that the room has been left, and just once.
  await expect.poll(() => runner.stop.mock.calls).toHaveLength(1);
  expect(stopBlocker).toHaveBeenCalledOnce();
});

it("ends only when the last game's save and the last records are written", async () => {
  const filePath = path.join(await createTestFolder(), "record.json");
  const record = new JsonRecordFile(
    () => filePath,
    (stored) => stored as { step: number },
    ["step"],
  );
  const written: unknown[] = [];
  // Reads the file at the very moment of the exit, so a write that finishes later can't make the
  // test pass.
  vi.spyOn(app, "exit").mockImplementation(() => {
    written.push(JSON.parse(readFileSync(filePath, "utf8")));
  });
  start();
  runner.farewell = record
    .update(() => ({ step: 1 }))
    .then(() => {
      // Started but not returned, so the farewell is over before this write is. Finding step 2 at
      // the exit shows that pending records are waited for as well.
      void record.update(() => ({ step: 2 }));
    });
  const preventDefault = vi.fn();
  // The quit has to be held back, since Electron would not wait for a promise.
  app.emit("will-quit", { preventDefault });
  expect(preventDefault).toHaveBeenCalledOnce();
  await expect.poll(() => written).toEqual([{ step: 2 }]);
});

// The first row wraps showLibrary in a function because start assigns it anew; passing it directly
// would hand over the one that does nothing.
it.each([
  ["once the page shows the library", () => showLibrary()],
  ["after ten seconds", () => vi.advanceTimersByTime(10_000)],
])("leaves the rest of the library's work for later: %s", async (_, pass) => {
  // Must come before start, or the ten-second timer would be a real one.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  start();
  // At nine seconds the window is open and the library's work still waits. In the second row a
  // further ten seconds then go past the limit.
  await vi.advanceTimersByTimeAsync(9_000);
  expect(FakeWindow.getAllWindows()).toHaveLength(1);
  expect(startLibraryWork).not.toHaveBeenCalled();
  pass();
  // Moves no time, but lets the waiting promise callbacks run.
  await vi.advanceTimersByTimeAsync(0);
  expect(startLibraryWork).toHaveBeenCalledOnce();
});

it("opens a window again only when there is none", async () => {
  start();
  await expect.poll(() => app.listenerCount("activate")).toBe(1);
  app.emit("activate");
  expect(FakeWindow.getAllWindows()).toHaveLength(1);
  FakeWindow.closeAll();
  app.emit("activate");
  // Sent at once after the first, while that window may still be opening, and must not lead to a
  // second one.
  app.emit("activate");
  await expect.poll(() => FakeWindow.getAllWindows()).not.toEqual([]);
  // Gives a surplus window one more turn of the event loop to appear before they are counted.
  await setImmediate();
  expect(FakeWindow.getAllWindows()).toHaveLength(1);
});

it("comes to the front when it is started a second time", async () => {
  start();
  await expect.poll(() => FakeWindow.getAllWindows()).toHaveLength(1);
  app.emit("second-instance");
  expect(FakeWindow.getAllWindows()[0]?.calls.at(-1)).toEqual(["focus"]);
});

it.each([
  ["linux", 1],
  ["darwin", 0],
] as const)("on %s, closing the last window quits %i times", (name, count) => {
  start();
  const platform = vi.spyOn(process, "platform", "get").mockReturnValue(name);
  app.emit("window-all-closed");
  // Restored before the check, so a failed expectation doesn't leave the wrong platform to later
  // tests.
  platform.mockRestore();
  expect(quit).toHaveBeenCalledTimes(count);
});

it("says why it can't start, and ends with a failure", async () => {
  const exit = vi.spyOn(app, "exit").mockImplementation(() => {});
  const failure = new Error("No browser found.");
  // Throws for one call only, so the tests that follow can start normally.
  runner.startIfPresent.mockImplementationOnce(() => {
    throw failure;
  });
  start();
  await expect.poll(() => exit).toHaveBeenCalledExactlyOnceWith(1);
  // The message alone is logged, not the error object with its stack.
  expect(error.mock.calls).toEqual([["Failed to start Retrovane Desktop.", failure.message]]);
  expect(FakeWindow.getAllWindows()).toEqual([]);
});
