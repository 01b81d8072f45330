import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import type { RetrovaneDesktopApi } from "@retrovane/shared/ipc";
import {
  defaultDesktopAppSettingsSnapshot,
  defaultDesktopAudioVideoSettingsSnapshot,
} from "@retrovane/shared/settings";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { App } from "../root/App.tsx";
import { ApplicationContext } from "../root/ApplicationContext.ts";
import { createApplication } from "../root/create-application.ts";
import { startApplication } from "../root/start-application.ts";

const idle = { activeSession: null, detail: "", phase: "ready", supportedPlatformIds: [] };
const playing = {
  ...idle,
  activeSession: { platformId: "gb", runState: "running", sessionId: "1", title: "Star Orchard" },
};
const library = {
  libraryGames: ["Night Ferry", "Star Orchard"].map((title) => ({
    id: title,
    launchPreferences: {},
    systemId: "gb",
    title,
  })),
};
const addImportedSourcePaths = vi.fn(async () => library);
const getLibrarySnapshot = vi.fn(async () => library);
let update: (status: object) => Promise<void>;

beforeEach(async () => {
  const follow = () => () => {};
  let current: object = idle;
  const desktop = {
    addImportedSourcePaths,
    getAppSettings: async () => defaultDesktopAppSettingsSnapshot,
    getAudioVideoSettings: async () => defaultDesktopAudioVideoSettingsSnapshot,
    getDesktopServiceConfigurationSnapshot: async () => ({}),
    getClipCaptureStatusSnapshot: () => new Promise(() => {}),
    getControllerSettings: async () => null,
    getInputMappingProfile: async () => null,
    getLibrarySnapshot,
    getPathForFile: (file: File) => `/${file.name}`,
    getRunnerStatusSnapshot: async () => current,
    getWindowState: async () => ({ isFocused: true, isMaximized: false }),
    listSaveStates: async () => [],
    loadRom: async () => {},
    onClipCaptureStatusChanged: follow,
    onEmulatorFrameReady: follow,
    onLibrarySnapshotChanged: follow,
    onRawEmulatorFrameReady: follow,
    onRunnerStatusChanged: (listener: (status: RunnerStatusSnapshot) => void) => {
      update = (status) => {
        current = status;
        return act(async () => listener(status as RunnerStatusSnapshot));
      };
      return () => {};
    },
    onWindowCloseRequested: follow,
    onWindowStateChanged: follow,
    platform: "linux",
    setInputState: async () => {},
  } as unknown as RetrovaneDesktopApi;
  const application = createApplication(desktop);
  startApplication(application);
  render(
    <ApplicationContext value={application}>
      <App />
    </ApplicationContext>,
  );
  await screen.findByRole("button", { name: /Star Orchard/ });
});
afterEach(async () => {
  await update(idle);
  cleanup();
});

test.each([
  { end: idle, says: null },
  { end: { ...idle, detail: "Runner exited", phase: "stopped" }, says: "Runner exited" },
])("after a game that ended as $end.phase the list has the focus again", async ({ end, says }) => {
  const row = screen.getByRole("button", { name: /Star Orchard/ });
  row.focus();
  fireEvent.click(row);
  await update(playing);
  expect(screen.getByRole("main", { name: "Star Orchard" })).toBeTruthy();
  row.blur();
  await update(end);
  expect(document.activeElement).toBe(row);
  if (says) expect(screen.getByRole("alert").textContent).toContain(says);
  else expect(screen.queryByRole("alert")).toBeNull();
});

test("says once that a running game can't save", async () => {
  await update(playing);
  await update({ ...playing, detail: "SAVE_DATA_NOT_WRITTEN: The disk is full", phase: "error" });
  await update({ ...playing, detail: "Save state written", phase: "error" });
  expect(screen.getByRole("alert").textContent).toContain("The game has a problem");
  expect(screen.getByRole("alert").textContent).toContain("The disk is full");
});

test("says that dropped files hold no new game, but not when one takes another's place", async () => {
  const row = screen.getByRole("button", { name: /Night Ferry/ });
  const drop = () => fireEvent.drop(row, { dataTransfer: { files: [new File([], "game.cue")] } });
  const [first, second] = library.libraryGames;
  const changed = { libraryGames: [first, { ...second, id: "with its sheet", title: "Whole" }] };
  addImportedSourcePaths.mockResolvedValue(changed as typeof library);
  getLibrarySnapshot.mockResolvedValue(changed as typeof library);
  drop();
  await screen.findByRole("button", { name: /Whole/ });
  expect(screen.queryByRole("alert")).toBeNull();
  drop();
  expect((await screen.findByRole("alert")).textContent).toContain("no new games");
});
