/*
 * Builds the services object for launch tests, together with the mocks and settings a test steers
 * it by. Calls that a test may want to watch or change are `vi.fn` mocks, placed in `services` and
 * also returned by name, so both refer to the same function. Settings come from the shared
 * defaults with two changes.
 */
import {
  idleClipCaptureStatusSnapshot,
  type RunnerLoadRomPayload,
} from "@retrovane/shared/emulation";
import {
  defaultDesktopAppSettingsSnapshot,
  defaultDesktopAudioVideoSettingsSnapshot,
} from "@retrovane/shared/settings";
import { vi } from "vitest";
import { DesktopClipCaptureStatusService } from "../../../library/clips/clip-capture-status.ts";
import { DesktopManagedLibraryPathResolver } from "../../../library/managed/managed-library-paths.ts";
import type { GameLaunchServices } from "../launch-game.ts";

/** Everything that a launch needs, with a runner that plays nothing. */
export function createLaunchServices() {
  // Copies the levels it changes, so the shared default snapshots stay as they are: the replay
  // buffer is on and the speed is "1.5x".
  const appSettings = {
    ...defaultDesktopAppSettingsSnapshot,
    clips: { ...defaultDesktopAppSettingsSnapshot.clips, replayBufferEnabled: true },
    gameplay: { ...defaultDesktopAppSettingsSnapshot.gameplay, defaultGameSpeed: "1.5x" },
  };
  const mocks = {
    getClipCaptureStatusSnapshot: vi.fn(async () => idleClipCaptureStatusSnapshot),
    loadRom: vi.fn(async (_command: RunnerLoadRomPayload) => {}),
    prepareBiosForLaunch: vi.fn(async () => {}),
    resolveRuntime: vi.fn(async () => null as object | null),
    syncStartupCheatsForActiveGame: vi.fn(async () => {}),
  };
  // The cast hides a service that is absent here from the type checker, so a launch that begins to
  // use another one fails only at run time.
  const services = {
    desktopAppSettingsService: { getSettings: async () => appSettings },
    desktopAudioVideoSettingsService: {
      getSettings: async () => defaultDesktopAudioVideoSettingsSnapshot,
    },
    desktopBiosLaunchPreflightService: { prepareBiosForLaunch: mocks.prepareBiosForLaunch },
    desktopClipCaptureStatusService: new DesktopClipCaptureStatusService(),
    desktopClipGStreamerRuntimeResolver: { resolveRuntime: mocks.resolveRuntime },
    desktopControllerSettingsService: { getSettings: async () => null },
    desktopManagedLibraryPathResolver: new DesktopManagedLibraryPathResolver(),
    runnerProcessManager: {
      getClipCaptureStatusSnapshot: mocks.getClipCaptureStatusSnapshot,
      // The session is there from the start and `loadRom` doesn't change it.
      getStatusSnapshot: () => ({ activeSession: { sessionId: "session-1" } }),
      loadRom: mocks.loadRom,
    },
    syncStartupCheatsForActiveGame: mocks.syncStartupCheatsForActiveGame,
  } as unknown as GameLaunchServices;
  return { appSettings, ...mocks, services };
}
