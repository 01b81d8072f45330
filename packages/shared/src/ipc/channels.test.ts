/*
 * Checks the channel names built from the request and event tables, and the payloads that the
 * requests create when a caller passes nothing or null.
 */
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

test("no two requests or events share a channel", () => {
  const keys = [...desktopIpcRequestKeys, ...desktopIpcEventKeys];
  // The channel record holds a repeated key once, while `keys` counts it twice, so the sizes
  // differ. They also differ when two keys give one name, as `loadRom` and `loadROM` would with
  // "retrovane:load-rom".
  expect(new Set(Object.values(DesktopIpcChannel)).size).toBe(keys.length);
});

test("fills in the payloads that callers may leave out, and no others", () => {
  const { backup, clips, settings, window } = desktopIpcRequests;
  expect(backup.previewDesktopBackup.createPayload()).toEqual([{ backupFilePath: null }]);
  expect(clips.listClipLibrary.createPayload()).toEqual([null]);
  expect(settings.saveControllerSettings.createPayload(null)).toEqual([null]);
  expect(window.closeWindow.createPayload()).toEqual([]);
});
