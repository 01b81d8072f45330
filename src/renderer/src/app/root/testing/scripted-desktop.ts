/*
 * Builds a back end for tests from the lists of IPC keys. Requests get a promise that never
 * settles, events get a function that records their listener, and over these go a few default
 * answers and then the test's own. The returned tell plays the back end's part by calling the
 * recorded listener.
 */
import {
  type DesktopIpcEventKey,
  desktopIpcEventKeys,
  desktopIpcRequestKeys,
  type RetrovaneDesktopApi,
} from "@retrovane/shared/ipc";
import {
  defaultDesktopAppSettingsSnapshot,
  defaultDesktopAudioVideoSettingsSnapshot,
} from "@retrovane/shared/settings";

export const idleRunner = {
  activeSession: null,
  detail: "",
  phase: "ready",
  supportedPlatformIds: [],
};

/** A back end that answers what is scripted, and is silent else. */
export function createScriptedDesktop(answers: Record<string, unknown>) {
  // Holds one listener for each event, so a second subscription to the same event takes the place
  // of the first.
  const listeners = new Map<string, (payload?: object) => void>();
  // The key "runnerStatusChanged" gives the function name "onRunnerStatusChanged".
  const subscriptions = desktopIpcEventKeys.map((key) => [
    `on${key[0]?.toUpperCase()}${key.slice(1)}`,
    (listener: () => void) => {
      listeners.set(key, listener);
      return () => listeners.delete(key);
    },
  ]);
  // A promise that stays pending runs neither the success nor the error path of its caller, so an
  // unscripted request has no effect on a test.
  const silence = desktopIpcRequestKeys.map((key) => [key, () => new Promise(() => {})]);
  const desktop = {
    ...Object.fromEntries([...silence, ...subscriptions]),
    getAppSettings: async () => defaultDesktopAppSettingsSnapshot,
    getAudioVideoSettings: async () => defaultDesktopAudioVideoSettingsSnapshot,
    getControllerSettings: async () => null,
    getDesktopServiceConfigurationSnapshot: async () => ({}),
    getInputMappingProfile: async () => null,
    getRunnerStatusSnapshot: async () => idleRunner,
    listSaveStates: async () => [],
    loadRom: async () => undefined,
    onRawEmulatorFrameReady: () => () => {},
    platform: "linux",
    setInputState: async () => {},
    ...answers,
  } as RetrovaneDesktopApi;
  // An event without a listener is dropped without an error.
  const tell = (key: DesktopIpcEventKey, payload?: object) => listeners.get(key)?.(payload);
  return { desktop, tell };
}
