import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import { act, cleanup, configure, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";

configure({ asyncUtilTimeout: 30_000 });

const noSubscription = () => () => {};
const idle = { activeSession: null, detail: "", phase: "ready" };
const playing = {
  ...idle,
  activeSession: { platformId: "gb", sessionId: "1", title: "Star Orchard" },
};

const closeRom = vi.fn(async () => {});
const loadRom = vi.fn(async () => {});
const saveState = vi.fn(async () => {});
let showStatus: (status: RunnerStatusSnapshot) => void;

const library = {
  libraryGames: ["Night Ferry", "Star Orchard"].map((title) => ({
    id: title,
    systemId: "gb",
    title,
  })),
};

const addImportedSourcePaths = vi.fn(async () => library);

// Must be there before the page's modules are loaded.
vi.stubGlobal("retrovaneDesktop", {
  addImportedSourcePaths,
  closeRom,
  getAppSettings: async () => ({ clips: { replayBufferEnabled: false } }),
  getControllerSettings: async () => null,
  getLibrarySnapshot: async () => library,
  getPathForFile: (file: File) => `/${file.name}`,
  getRunnerStatusSnapshot: async () => idle,
  loadRom,
  onEmulatorFrameReady: noSubscription,
  onLibrarySnapshotChanged: noSubscription,
  onRawEmulatorFrameReady: noSubscription,
  onRunnerStatusChanged: (listener: typeof showStatus) => {
    showStatus = listener;
    return () => {};
  },
  onWindowCloseRequested: noSubscription,
  saveState,
  setInputState: async () => {},
});
const { FirstPage } = await import("./FirstPage.tsx");

afterEach(cleanup);

test.each([
  { end: idle, says: null },
  { end: { ...idle, detail: "Runner exited", phase: "stopped" }, says: "Runner exited" },
])("after a game that ended as $end.phase the list has the focus again", async ({ end, says }) => {
  render(<FirstPage />);
  const row = await screen.findByRole("button", { name: /Star Orchard/ });
  row.focus();
  fireEvent.click(row);
  const update = (status: object) => act(async () => showStatus(status as RunnerStatusSnapshot));
  await update(playing);
  expect(screen.getByRole("main", { name: "Star Orchard" })).toBeTruthy();
  row.blur();
  await update(end);
  expect(document.activeElement).toBe(row);
  if (says) expect(screen.getByRole("alert").textContent).toContain(says);
  else expect(screen.queryByRole("alert")).toBeNull();
});

test("says that a running game can't save", async () => {
  render(<FirstPage />);
  await screen.findByRole("button", { name: /Star Orchard/ });
  const update = (status: object) => act(async () => showStatus(status as RunnerStatusSnapshot));
  await update(playing);
  await update({ ...playing, detail: "The disk is full", phase: "error" });
  await update({ ...playing, detail: "Save state written", phase: "error" });
  expect(screen.getByRole("alert").textContent).toContain("The disk is full");
});

test("saves at the press of a key however long it is held, and closes only at a short Esc", async () => {
  render(<FirstPage />);
  await screen.findByRole("button", { name: /Star Orchard/ });
  await act(async () => showStatus(playing as RunnerStatusSnapshot));
  const hold = (code: string, presses: number) => {
    for (let press = 0; press < presses; press++) {
      fireEvent.keyDown(window, { code, repeat: press > 0 });
    }
    fireEvent.keyUp(window, { code });
  };
  await act(async () => hold("Digit1", 3));
  expect(saveState).toHaveBeenCalledOnce();
  await act(async () => hold("Escape", 3));
  expect(closeRom).not.toHaveBeenCalled();
  await act(async () => hold("Escape", 1));
  expect(closeRom).toHaveBeenCalledOnce();
});

test("plays a game once on a double click", async () => {
  render(<FirstPage />);
  const row = await screen.findByRole("button", { name: /Star Orchard/ });
  loadRom.mockClear();
  for (const detail of [1, 2]) fireEvent.click(row, { detail });
  expect(loadRom).toHaveBeenCalledOnce();
});

test("says that dropped files hold no new game, but not when one takes another's place", async () => {
  render(<FirstPage />);
  const row = await screen.findByRole("button", { name: /Night Ferry/ });
  const drop = () => fireEvent.drop(row, { dataTransfer: { files: [new File([], "game.cue")] } });
  const [first, second] = library.libraryGames;
  const changed = { libraryGames: [first, { ...second, id: "with its sheet", title: "Whole" }] };
  addImportedSourcePaths.mockResolvedValueOnce(changed as typeof library);
  drop();
  await screen.findByRole("button", { name: /Whole/ });
  expect(screen.queryByRole("alert")).toBeNull();
  addImportedSourcePaths.mockResolvedValueOnce(changed as typeof library);
  drop();
  expect((await screen.findByRole("alert")).textContent).toContain("no new games");
});
