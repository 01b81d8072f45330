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
import { act, render } from "@testing-library/react";
import { onTestFinished } from "vitest";
import { App } from "../App.tsx";
import { ApplicationContext } from "../ApplicationContext.ts";
import { createApplication } from "../create-application.ts";
import { startApplication } from "../start-application.ts";

export const idleRunner = {
  activeSession: null,
  detail: "",
  phase: "ready",
  supportedPlatformIds: [],
};
export const playingRunner = {
  ...idleRunner,
  activeSession: { platformId: "gb", runState: "running", sessionId: "1", title: "Star Orchard" },
};

/** The whole page, over a back end that answers what the test scripts, and is silent else. */
export function renderApp(answers: Record<string, unknown>) {
  let runnerStatus: object = idleRunner;
  const listeners = new Map<string, (payload?: object) => void>();
  const subscriptions = desktopIpcEventKeys.map((key) => [
    `on${key[0]?.toUpperCase()}${key.slice(1)}`,
    (listener: () => void) => {
      listeners.set(key, listener);
      return () => listeners.delete(key);
    },
  ]);
  const silence = desktopIpcRequestKeys.map((key) => [key, () => new Promise(() => {})]);
  const desktop = {
    ...Object.fromEntries([...silence, ...subscriptions]),
    getAppSettings: async () => defaultDesktopAppSettingsSnapshot,
    getAudioVideoSettings: async () => defaultDesktopAudioVideoSettingsSnapshot,
    getControllerSettings: async () => null,
    getDesktopServiceConfigurationSnapshot: async () => ({}),
    getInputMappingProfile: async () => null,
    getRunnerStatusSnapshot: async () => runnerStatus,
    listSaveStates: async () => [],
    loadRom: async () => {},
    onRawEmulatorFrameReady: () => () => {},
    platform: "linux",
    setInputState: async () => {},
    ...answers,
  } as RetrovaneDesktopApi;
  const application = createApplication(desktop);
  startApplication(application);
  onTestFinished(() => application.gameplayInput.follow(undefined)); // or it outlives the window
  render(
    <ApplicationContext value={application}>
      <App />
    </ApplicationContext>,
  );
  const tell = (key: DesktopIpcEventKey, payload?: object) =>
    act(async () => listeners.get(key)?.(payload));
  return {
    application,
    tell,
    tellRunnerStatus(status: object) {
      runnerStatus = status;
      return tell("runnerStatusChanged", status);
    },
  };
}
