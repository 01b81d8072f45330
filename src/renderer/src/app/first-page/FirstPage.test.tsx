/*
 * Renders the app with a library of two games and a runner whose status the tests dictate, then
 * acts as the user: starting a game, playing on through errors and dropping files. Each test
 * starts once the list is shown, and afterwards the runner is set to idle before the app is
 * unmounted.
 */
import { cleanup, fireEvent, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { idleRunner, playingRunner, renderApp } from "../root/testing/render-app.tsx";

const library = {
  libraryGames: ["Night Ferry", "Star Orchard"].map((title) => ({
    id: title,
    launchPreferences: {},
    systemId: "gb",
    title,
  })),
};
/**
 * Both mocks are shared by the tests, so a value set with `mockResolvedValue` stays for later ones
 * unless the mocks are reset.
 */
const addImportedSourcePaths = vi.fn(async () => library);
const getLibrarySnapshot = vi.fn(async () => library);
let tellRunnerStatus: (status: object) => Promise<void>;

beforeEach(async () => {
  localStorage.setItem("retrovane.desktop.firstRunModalSeen", "true");
  const getPathForFile = (file: File) => `/${file.name}`;
  ({ tellRunnerStatus } = renderApp({
    addImportedSourcePaths,
    getLibrarySnapshot,
    getPathForFile,
  }));
  // The library arrives asynchronously, and the `getByRole` calls in the tests don't wait for it.
  await screen.findByRole("button", { name: /Star Orchard/ });
});
afterEach(async () => {
  await tellRunnerStatus(idleRunner);
  cleanup();
});

test.each([
  { end: idleRunner, says: null },
  { end: { ...idleRunner, detail: "Runner exited", phase: "stopped" }, says: "Runner exited" },
])("after a game that ended as $end.phase the list has the focus again", async ({ end, says }) => {
  const row = screen.getByRole("button", { name: /Star Orchard/ });
  row.focus();
  fireEvent.click(row);
  await tellRunnerStatus(playingRunner);
  expect(screen.getByRole("main", { name: "Star Orchard" })).toBeTruthy();
  // Without this the row could still have the focus from above, and the check below would prove
  // nothing.
  row.blur();
  await tellRunnerStatus(end);
  expect(document.activeElement).toBe(row);
  if (says) expect(screen.getByRole("alert").textContent).toContain(says);
  else expect(screen.queryByRole("alert")).toBeNull();
});

test("says once that a running game can't save", async () => {
  await tellRunnerStatus(playingRunner);
  await tellRunnerStatus({
    ...playingRunner,
    detail: "SAVE_DATA_NOT_WRITTEN: The disk is full",
    phase: "error",
  });
  await tellRunnerStatus({ ...playingRunner, detail: "Save state written", phase: "error" });
  // `getByRole` throws if there are two alerts, so the second error must neither add one nor
  // replace the message of the first.
  expect(screen.getByRole("alert").textContent).toContain("The game has a problem");
  expect(screen.getByRole("alert").textContent).toContain("The disk is full");
});

test("says that dropped files hold no new game, but not when one takes another's place", async () => {
  const row = screen.getByRole("button", { name: /Night Ferry/ });
  const drop = () => fireEvent.drop(row, { dataTransfer: { files: [new File([], "game.cue")] } });
  const [first, second] = library.libraryGames;
  // Still two games, but one has a new id: comparing the counts would wrongly find nothing new.
  const changed = { libraryGames: [first, { ...second, id: "with its sheet", title: "Whole" }] };
  addImportedSourcePaths.mockResolvedValue(changed as typeof library);
  getLibrarySnapshot.mockResolvedValue(changed as typeof library);
  drop();
  await screen.findByRole("button", { name: /Whole/ });
  expect(screen.queryByRole("alert")).toBeNull();
  // The same answer again, but by now the list knows both ids.
  drop();
  expect((await screen.findByRole("alert")).textContent).toContain("no new games");
});
