import { expect, test } from "vitest";
import { DesktopIpcChannel, desktopIpcEventKeys, desktopIpcRequestKeys } from "./channels.ts";
import { desktopIpcRequests } from "./requests.ts";

test("names each channel after its key", () => {
  expect(DesktopIpcChannel).toMatchObject({
    emulatorRawFramePortReady: "retrovane:emulator-raw-frame-port-ready",
    getDesktopSentryConfiguration: "retrovane:get-desktop-sentry-configuration",
    importArtworkAssetFromUrl: "retrovane:import-artwork-asset-from-url",
    pause: "retrovane:pause",
  });
});

test("has one channel for each of the 133 requests and 12 events", () => {
  expect([desktopIpcRequestKeys.length, desktopIpcEventKeys.length]).toEqual([133, 12]);
  expect(new Set(Object.values(DesktopIpcChannel)).size).toBe(145);
});

test("fills in the payloads that callers may leave out, and no others", () => {
  const { backup, clips, settings, window } = desktopIpcRequests;
  expect(backup.previewDesktopBackup.createPayload()).toEqual([{ backupFilePath: null }]);
  expect(clips.listClipLibrary.createPayload()).toEqual([null]);
  expect(settings.saveControllerSettings.createPayload(null)).toEqual([null]);
  expect(window.closeWindow.createPayload()).toEqual([]);
});
