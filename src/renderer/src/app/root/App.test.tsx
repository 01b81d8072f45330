/*
 * Runs the whole application against stubbed desktop answers and checks what the user sees or what
 * the desktop is asked to do. Each test passes only the answers it cares about to renderApp, then
 * plays the desktop's part by sending runner statuses and events. Stored data is cleared before
 * each test and the page is removed after it, so each one begins as a new user.
 */
import type { SetInputStatePayload } from "@retrovane/shared/emulation";
import { cleanup, fireEvent, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { idleRunner, playingRunner, renderApp } from "./testing/render-app.tsx";

const library = { libraryGames: [], watchFolders: [] };
const updateCheck = {
  alert: { dismissible: true, message: "", title: "Faster saves", updateId: "2.0" },
  checkedAt: "",
  policy: { latestVersion: "2.0", nextCheckAfterSeconds: 0 },
  release: { artifacts: [], releaseNotesUrl: null, version: "2.0" },
  status: "optional",
  updateAvailable: true,
};

beforeEach(() => localStorage.clear());
afterEach(cleanup);

test("welcomes a new user once, then tells of an update, but not during a game", async () => {
  const check = vi.fn(async () => updateCheck);
  const answers = { checkDesktopUpdate: check, getLibrarySnapshot: async () => library };
  const { tellRunnerStatus } = renderApp(answers);
  // The welcome has to be closed first; the update is only expected after it.
  fireEvent.keyDown(await screen.findByText("Welcome to Retrovane"), { key: "Escape" });
  await screen.findByText("Faster saves");
  await tellRunnerStatus(playingRunner);
  // The update wasn't answered yet, so it has to step aside during the game and be back once the
  // runner is idle, where the click below finds it.
  expect(screen.queryByRole("dialog")).toBeNull();
  await tellRunnerStatus(idleRunner);
  fireEvent.click(screen.getByText("Remind Me Later"));
  // Removes the page but not localStorage, so the second renderApp stands for a later start by the
  // same user.
  cleanup();

  renderApp(answers);
  // Without waiting for the second check, the missing dialog could simply mean that no answer has
  // come in yet.
  await vi.waitFor(() => expect(check).toHaveBeenCalledTimes(2));
  await screen.findByRole("main");
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("opens the library at the second try", async () => {
  const getLibrarySnapshot = vi.fn(async () => library);
  // Rejects the first call only; the next one falls back to the library above, which is what Retry
  // gets.
  getLibrarySnapshot.mockRejectedValueOnce(new Error("The library folder can't be read."));
  renderApp({ getLibrarySnapshot });
  await screen.findByText("Could not open the library");
  screen.getByText("The library folder can't be read.");
  fireEvent.click(screen.getByText("Retry"));
  await screen.findByRole("main");
});

test("reads what a game changes in the library once it has ended", async () => {
  const getLibrarySnapshot = vi.fn(async () => library);
  const { application, tell, tellRunnerStatus } = renderApp({ getLibrarySnapshot });
  await screen.findByRole("main");
  // Drops the reads made at startup so that the counts below start from zero.
  getLibrarySnapshot.mockClear();
  // Pausing must not count as the end of a game, so the change event is sent in both states.
  for (const runState of ["running", "paused", "running", "paused"]) {
    const activeSession = { ...playingRunner.activeSession, runState };
    await tellRunnerStatus({ ...playingRunner, activeSession });
    await tell("librarySnapshotChanged");
  }
  expect(getLibrarySnapshot).not.toHaveBeenCalled();
  await application.home.refreshDesktopHomeModel(); // what the user changes there
  expect(getLibrarySnapshot).toHaveBeenCalledTimes(1);
  await tellRunnerStatus(idleRunner);
  await tell("librarySnapshotChanged");
  // One read from the refresh during the game, and two more by the time the game has ended and the
  // event has arrived.
  expect(getLibrarySnapshot).toHaveBeenCalledTimes(3);
});

test("tells of a game that ended by itself, not of one that was stopped", async () => {
  const stopped = { ...idleRunner, detail: "Runner exited: code=null", phase: "stopped" };
  // Sends the stopped status from within the stop request, while the session is still closing. It
  // may name tellRunnerStatus before renderApp has returned it, because it runs only later.
  const forceStopRunner = () => tellRunnerStatus(stopped);
  const { application, tellRunnerStatus } = renderApp({
    forceStopRunner,
    getLibrarySnapshot: async () => library,
  });
  const listToasts = () => application.toasts.store.getState().toasts.map(({ title }) => title);
  await tellRunnerStatus(playingRunner);
  await application.session.closeAnyway();
  // Comparing the whole list also proves that no second toast reported a lost game.
  expect(listToasts()).toEqual(["Core stopped"]);
  await tellRunnerStatus(playingRunner);
  // The same status as before, but now nobody asked for it.
  await tellRunnerStatus(stopped);
  expect(listToasts().at(-1)).toBe("The game has ended");
});

test("with nothing stored a pad plays by the controller database, its stick as the console's own", async () => {
  const pad = {
    axes: [1, 0, 0, 0, 0, 0],
    buttons: [{ pressed: false }, { pressed: true }],
    connected: true,
    id: "8BitDo SN30 Pro (Vendor: 2dc8 Product: 6001)", // its second button is the lower one
    index: 0,
  };
  Object.defineProperty(navigator, "getGamepads", { configurable: true, value: () => [pad] });
  // Deleting works only because the property was defined as configurable.
  onTestFinished(() => void Reflect.deleteProperty(navigator, "getGamepads"));
  const setInputState = vi.fn(async (_payload: SetInputStatePayload) => {});
  const { tellRunnerStatus } = renderApp({
    getLibrarySnapshot: async () => library,
    setInputState,
  });
  await screen.findByRole("main");
  const activeSession = { ...playingRunner.activeSession, platformId: "ps2" };
  await tellRunnerStatus({ ...playingRunner, activeSession });

  // Only calls made from here on count, as earlier ones may date from before the game.
  setInputState.mockClear();
  await vi.waitFor(() => expect(setInputState).toHaveBeenCalled());
  const { analog, buttons } = setInputState.mock.lastCall?.[0].inputState ?? {};
  const pressed = buttons?.filter((button) => button.pressed).map(({ buttonId }) => buttonId);
  // The first axis at 1 arrives as x 0.72 on the left stick, and the pressed button at index 1 as
  // "b".
  expect([analog?.left, pressed]).toEqual([{ x: 0.72, y: 0 }, ["b"]]);
});
