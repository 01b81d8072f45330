/*
 * Drives the whole rendered app from the library's side: starting and ending games, filtering,
 * menus, dropped files and launch failures. The desktop services are replaced by small functions
 * over a library of two games, and runner statuses are sent in by hand. Each test begins once a
 * card is on screen. What a launch does is decided by the loadRom mock, which a test can make
 * fail.
 */
import { act, cleanup, fireEvent, screen, waitFor, within } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { idleRunner, playingRunner, renderApp } from "../root/testing/render-app.tsx";
import { createLibraryGame } from "./testing/create-library-game.ts";

const libraryGames = [
  createLibraryGame("Night Ferry", { genreTags: ["racing"] }),
  createLibraryGame("Star Orchard", { lastPlayedLabel: "Played today" }),
];
const library = { libraryGames, watchFolders: [] };
const loadRom = vi.fn();
let tellRunnerStatus: (status: object) => Promise<void>;

beforeEach(async () => {
  localStorage.setItem("retrovane.desktop.firstRunModalSeen", "true");
  // The mock is shared by the tests, so its calls and any rejection set by an earlier one have to
  // go first.
  loadRom.mockReset().mockResolvedValue(undefined);
  ({ tellRunnerStatus } = renderApp({
    addImportedSourcePaths: async () => library,
    getLibrarySnapshot: async () => library,
    getPathForFile: (file: File) => `/${file.name}`,
    loadRom,
  }));
  // The library is loaded asynchronously; waiting for a card lets the tests query at once.
  await findCard("Star Orchard");
});
afterEach(async () => {
  // A test may end with a game running, so the runner is told to be idle while the app is still
  // there to hear it.
  await tellRunnerStatus(idleRunner);
  cleanup();
});

const findCard = (title: string) => screen.findByLabelText(`Play ${title}`);
const countCards = () => screen.queryAllByLabelText(/^Play ./).length;

test.each([
  { end: idleRunner, says: null },
  {
    end: { ...idleRunner, detail: "Runner exited: code=1", phase: "stopped" },
    says: "The emulator stopped by itself.",
  },
])("after a game that ended as $end.phase its card has the focus again", async ({ end, says }) => {
  const card = await findCard("Star Orchard");
  const buttons = screen.getAllByRole("button", { name: "Play Star Orchard" });
  // Two elements can answer to the same button name. The card is the one found by label, so the
  // other is the button whose focus is followed here.
  const playButton = buttons.find((button) => button !== card) as HTMLElement;
  playButton.focus();
  fireEvent.click(playButton);
  await tellRunnerStatus(playingRunner);
  expect(loadRom).toHaveBeenCalledOnce();
  expect(screen.getByRole("main", { name: "Star Orchard" })).toBeTruthy();
  // A browser takes the focus from an element that gets hidden. The test does so by hand, so that
  // focus found on the card later was really given back.
  playButton.blur();
  await tellRunnerStatus(end);
  // Any element beside or in the card will do, as the button that had the focus need not be the
  // card itself. No tooltip may open just because the focus returned.
  expect(card.parentElement?.contains(document.activeElement)).toBe(true);
  expect(screen.queryByRole("tooltip", { name: /Star Orchard/ })).toBeNull();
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
  // A second error status with another detail must not add an alert or replace the first:
  // getByRole fails on two matches, and the text must still name the disk.
  await tellRunnerStatus({ ...playingRunner, detail: "Save state written", phase: "error" });
  expect(screen.getByRole("alert").textContent).toContain("The game has a problem");
  expect(screen.getByRole("alert").textContent).toContain("The disk is full");
});

test("filters, and leads back to all games when none is left", async () => {
  fireEvent.click(screen.getByRole("button", { name: /New Arrivals/ }));
  await waitFor(() => expect(countCards()).toBe(1));
  // Adding a console to the first filter leaves no game. The button awaited next appears only when
  // the view is empty but the library isn't.
  fireEvent.click(screen.getByRole("button", { name: /Nintendo 64/ }));
  fireEvent.click(await screen.findByRole("button", { name: "Show All Games" }));
  await waitFor(() => expect(countCards()).toBe(2));
});

test("the tooltip of a game goes with the list in which it was pointed at", async () => {
  // Limits the search to text inside a tooltip, so that the same genre elsewhere on the page
  // doesn't count.
  const inTooltip = { selector: "[role='tooltip'] *" };
  fireEvent.mouseEnter(await findCard("Night Ferry"));
  expect(screen.getByText("Racing", inTooltip)).toBeTruthy();
  // No mouseLeave is sent before the view changes, so the tooltip has to go without one.
  fireEvent.click(screen.getByRole("button", { name: "List view" }));
  expect(screen.queryByText("Racing", inTooltip)).toBeNull();
});

test("a game's menu plays it once, and its clicks don't press the card", async () => {
  fireEvent.click(screen.getByRole("button", { name: "Open ROM actions for Night Ferry" }));
  const menu = await screen.findByRole("dialog", { name: /Night Ferry/ });
  // A click on the menu's own surface would start the game if it reached the card.
  fireEvent.click(menu);
  expect(loadRom).not.toHaveBeenCalled();
  await act(async () => fireEvent.click(within(menu).getByRole("button", { name: /Play/ })));
  expect(loadRom).toHaveBeenCalledOnce();
  expect(screen.queryByRole("dialog", { name: /Night Ferry/ })).toBeNull();
});

test("takes dropped files, but no dropped text", async () => {
  const card = await findCard("Night Ferry");
  const place = screen.getByRole("heading", { name: "Add games to your library" });
  const files = [new File([], "notes.txt")];
  // A drag is judged by its types, as the files themselves can't be read before the drop.
  fireEvent.dragEnter(place, { dataTransfer: { types: ["text/plain"] } });
  expect(screen.queryByText("Drop games to add them")).toBeNull();
  fireEvent.dragEnter(place, { dataTransfer: { types: ["Files"] } });
  expect(screen.getByText("Drop games to add them")).toBeTruthy();
  fireEvent.drop(place, { dataTransfer: { files, types: ["Files"] } });
  expect(screen.queryByText("Drop games to add them")).toBeNull();
  // The import returns the same two games as before, so the message says that there was nothing
  // new.
  await screen.findByText("Your library has these games.");

  card.focus();
  const close = screen.getByRole("button", { name: "Dismiss notification" });
  // The focused button vanishes with its own click. The focus must then go back to the card that
  // had it before, and not be lost to the page.
  close.focus();
  fireEvent.click(close);
  expect(document.activeElement).toBe(card);
});

test("no longer says that a game's file is missing once it was added again", async () => {
  const problem = "The file of Night Ferry is missing.";
  loadRom.mockRejectedValue(new Error(problem));
  const card = await findCard("Night Ferry");
  await act(async () => fireEvent.click(card));
  const place = screen.getByRole("heading", { name: "Add games to your library" });
  // A function, so that each call reads the text as it is then. It looks only in the section of
  // the import heading; the last check covers the whole screen.
  const isSaidThere = () => place.closest("section")?.textContent?.includes(problem);
  expect(isSaidThere()).toBe(true);
  fireEvent.drop(place, { dataTransfer: { files: [new File([], "ferry.gb")], types: ["Files"] } });
  await waitFor(() => expect(isSaidThere()).toBe(false));
  expect(screen.queryByText(problem)).toBeNull();
});

test("says why a game that needs a BIOS didn't start, once for each launch", async () => {
  loadRom.mockRejectedValue(new Error("A file is missing. Open Settings > BIOS to import one."));
  const card = await findCard("Night Ferry");
  // Both launches fail with the same message, so the second round shows that dismissing the first
  // prompt doesn't silence the next.
  for (let launch = 0; launch < 2; launch += 1) {
    await act(async () => fireEvent.click(card));
    const prompt = await screen.findByRole("dialog", { name: "BIOS Required" });
    fireEvent.click(within(prompt).getByRole("button", { name: "Open BIOS Settings" }));
    const settings = screen.getByRole("dialog", { name: "App Settings" });
    fireEvent.keyDown(settings, { key: "Escape" });
    // Closing the settings must leave no dialog at all: the prompt that led there stays dismissed.
    expect(screen.queryByRole("dialog")).toBeNull();
  }
});
