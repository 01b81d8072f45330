/*
 * Drives LibraryView through its public methods and reads the result from its store and from a
 * list of started games. Time is faked, so the delay before a tooltip goes can be checked to the
 * millisecond. Every test makes its own view, while the anchor and the two games are shared and
 * never changed.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { LibraryView } from "./library-view.ts";
import { createLibraryGame } from "./testing/create-library-game.ts";

// Has to run before a view sets its timer, or advancing the time would not reach it.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const anchor = document.createElement("div");
/**
 * The tests use the titles as ids. Keep is a PSP game because those bring up a notice on a Mac,
 * and Moss doesn't.
 */
const games = [createLibraryGame("Moss"), createLibraryGame("Keep", { systemId: "psp" })];

function createView(platform = "linux") {
  const played: string[] = [];
  const view = new LibraryView({
    findLibraryGame: (gameId) => games.find(({ id }) => id === gameId),
    platform,
    playLibraryGame: (gameId) => played.push(gameId),
  });
  const point = (gameId: string, variant: "compact" | "detail" = "compact") =>
    view.setHoveredLibraryGameTooltip({ anchor, gameId, variant });
  const shown = () => view.store.getState().hoveredLibraryGameTooltip?.gameId;
  return { played, point, shown, view };
}

test("the tooltip goes from one game to the next, and soon after the last", () => {
  const { point, shown, view } = createView();
  point("Moss");
  view.clearHoveredLibraryGameTooltip("Moss");
  vi.advanceTimersByTime(80);
  // After 80 of 90 ms this cancels the timer for Moss; if it didn't, that timer would take Keep's
  // tooltip away 10 ms later.
  point("Keep");
  vi.advanceTimersByTime(1000);
  expect(shown()).toBe("Keep");
  view.clearHoveredLibraryGameTooltip("Keep");
  vi.advanceTimersByTime(89);
  expect(shown()).toBe("Keep");
  vi.advanceTimersByTime(1);
  expect(shown()).toBeUndefined();
});

test("the tooltip goes although the mouse leaves another game right after", () => {
  const { point, shown, view } = createView();
  point("Moss");
  view.clearHoveredLibraryGameTooltip("Moss");
  // Keep has no tooltip showing, so this call must neither cancel nor restart the timer that runs
  // for Moss.
  view.clearHoveredLibraryGameTooltip("Keep");
  vi.advanceTimersByTime(90);
  expect(shown()).toBeUndefined();
});

test("an open menu keeps tooltips away from cards, and from its own row", () => {
  const { point, shown, view } = createView();
  view.changeOpenCardMenu("Moss", true);
  point("Keep");
  expect(shown()).toBeUndefined();
  // The detail variant is blocked only by the menu of the same game, the compact one by any open
  // menu.
  point("Moss", "detail");
  expect(shown()).toBeUndefined();
  point("Keep", "detail");
  expect(shown()).toBe("Keep");
});

test("a menu that closes late leaves the one that opened meanwhile", () => {
  const { view } = createView();
  view.changeOpenCardMenu("Moss", true);
  view.changeOpenCardMenu("Keep", true);
  // Closing counts only for the game whose menu is open, and that is Keep by now.
  view.changeOpenCardMenu("Moss", false);
  expect(view.store.getState().openCardMenuGameId).toBe("Keep");
});

test("a Mac asks before it starts some games, once", () => {
  const { played, view } = createView("darwin");
  view.playLibraryGame("Moss");
  view.playLibraryGame("Keep");
  expect(played).toEqual(["Moss"]);
  view.cancelMacLaunch();
  // The cancelled game is forgotten, so there is nothing left to continue.
  view.continueMacLaunch();
  expect(played).toEqual(["Moss"]);
  view.playLibraryGame("Keep");
  view.continueMacLaunch();
  expect(played).toEqual(["Moss", "Keep"]);
});
