/*
 * Sends settings requests through the real handlers and the real settings services, and checks
 * both the stored result and what follows from a save. The runner, the library snapshot and the
 * presence service are mocks that record their calls; a fake window records changes of display
 * mode. The handlers are set up once for all tests, while each test gets a user data folder of its
 * own.
 */
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import {
  defaultDesktopAppSettingsSnapshot,
  defaultDesktopAudioVideoSettingsSnapshot as defaults,
} from "@retrovane/shared/settings";
import { app } from "electron";
import { beforeEach, expect, it, vi } from "vitest";
import { DesktopAppSettingsService } from "../settings/app-settings.ts";
import { DesktopAudioVideoSettingsService } from "../settings/audio-video-settings.ts";
import { DesktopDisplayModeService } from "../settings/display-mode.ts";
import { DesktopSettingsFile } from "../settings/settings-file.ts";
import { FakeWindow } from "../windows/testing/fake-window.ts";
import { handleRequests } from "./handle-requests.ts";
import { createSettingsHandlers } from "./settings-handlers.ts";
import { receivePageRequests } from "./testing/page-requests.ts";

vi.mock("electron", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  BrowserWindow: (await import("../windows/testing/fake-window.ts")).FakeWindow,
}));

const { ask } = receivePageRequests();
const setHardwareRenderFrameRateLimit = vi.fn(async () => {});
const setVideoPerformanceMode = vi.fn(async () => {});
const lookThroughWatchFoldersLater = vi.fn();
const syncWithGamerTag = vi.fn();
const { video } = defaults;

beforeEach(async () => {
  app.setPath("userData", await createTestFolder());
  // Clears the recorded calls but keeps the implementations, so the two runner mocks still return
  // the promises whose `catch` the handlers use.
  vi.clearAllMocks();
});

// The controller and input mapping services are left out, so requests that need them can't be
// asked here.
handleRequests(
  createSettingsHandlers({
    desktopAppSettingsService: new DesktopAppSettingsService(new DesktopSettingsFile()),
    desktopAudioVideoSettingsService: new DesktopAudioVideoSettingsService(
      new DesktopSettingsFile(),
    ),
    desktopDisplayModeService: new DesktopDisplayModeService(),
    desktopLibrarySnapshotService: { lookThroughWatchFoldersLater },
    desktopPresenceService: { syncWithGamerTag },
    runnerProcessManager: { setHardwareRenderFrameRateLimit, setVideoPerformanceMode },
  } as unknown as Parameters<typeof createSettingsHandlers>[0]),
);

it("brings new video settings to the running game, and a new display mode to the window", async () => {
  const window = new FakeWindow();
  const sharp = { ...video, performanceMode: "quality" };
  expect(await ask("saveVideoSettings", sharp, { window })).toEqual({ ...defaults, video: sharp });
  expect(setVideoPerformanceMode.mock.lastCall).toEqual([
    { performanceMode: "quality", sessionId: null },
  ]);
  // Only the performance mode was changed, yet the frame rate limit is sent as well: each video
  // save brings both values to the runner.
  expect(setHardwareRenderFrameRateLimit.mock.lastCall).toEqual([
    { hardwareRenderFrameRateLimit: 60, sessionId: null },
  ]);
  // The display mode is the same before and after the first save, so the window is left alone.
  expect(window.calls).toEqual([]);

  const full = { ...sharp, displayMode: "fullscreen" };
  await ask("saveAudioVideoSettings", { ...defaults, video: full }, { window });
  expect(window.calls).toEqual([["setFullScreen", true]]);
});

it("lets the last of several changes win, also on the screen", async () => {
  const window = new FakeWindow();
  const { audio } = defaults;
  // Asked together but carried out in turn. The second request must see the first one's fullscreen
  // as the previous mode; had it read the settings from before both, it would find no difference
  // and leave the window in fullscreen.
  await Promise.all([
    ask("saveVideoSettings", { ...video, displayMode: "fullscreen" }, { window }),
    ask("saveAudioVideoSettings", { ...defaults, video }, { window }),
    ask("saveAudioSettings", { ...audio, emulatorVolume: 10 }),
  ]);
  expect(window.calls).toEqual([
    ["setFullScreen", true],
    ["setFullScreen", false],
  ]);
  // The audio change outlives the save of all settings before it, because it comes last and
  // touches only its own section.
  expect(await ask("getAudioVideoSettings")).toEqual({
    ...defaults,
    audio: { ...audio, emulatorVolume: 10 },
  });
});

it("has the library looked at anew when its settings change", async () => {
  const { gameplay, library } = defaultDesktopAppSettingsSnapshot;
  await ask("saveGameplaySettings", gameplay);
  // Gameplay settings don't decide which games are shown, so saving them must not set off a new
  // look through the folders.
  expect(lookThroughWatchFoldersLater).not.toHaveBeenCalled();
  await ask("saveLibrarySettings", { ...library, duplicateDetectionEnabled: false });
  expect(lookThroughWatchFoldersLater).toHaveBeenCalledTimes(1);
});

it("saves also when no window asks and the runner refuses", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  setVideoPerformanceMode.mockRejectedValueOnce(new Error("refused"));
  const wide = { ...video, aspectRatio: "wide", displayMode: "fullscreen" };
  // Without a window the fullscreen mode is saved but applied nowhere, and the runner's refusal
  // doesn't reach the answer.
  expect(await ask("saveVideoSettings", wide)).toEqual({ ...defaults, video: wide });
  // The save doesn't wait for the runner, so the warning may come after the answer and has to be
  // polled for.
  await expect
    .poll(() => warn)
    .toHaveBeenCalledWith("Failed to apply video performance mode.", expect.any(Error));
});

it("shows the player under the tag that was saved", async () => {
  const { netplay } = defaultDesktopAppSettingsSnapshot;
  await ask("saveNetplaySettings", { ...netplay, gamerTag: " Ann " });
  await ask("saveAppSettings", defaultDesktopAppSettingsSnapshot);
  // The tag arrives trimmed, which shows that presence gets the saved value and not the one the
  // page sent. Saving the defaults then passes on their null.
  expect(syncWithGamerTag.mock.calls).toEqual([["Ann"], [null]]);
});
