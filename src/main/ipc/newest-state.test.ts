/*
 * Follows one series of states through a quick page, a slow one and one that closes. It checks
 * that waiting states replace each other, that chosen ones don't wait, and that the slow page
 * catches up in the end.
 */
import type { DesktopNetplayLobbyStateSnapshot } from "@retrovane/shared/netplay";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { FakeWindow } from "../windows/testing/fake-window.ts";
import { NewestState } from "./newest-state.ts";

vi.mock("electron", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  BrowserWindow: (await import("../windows/testing/fake-window.ts")).FakeWindow,
}));

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

it("lets only the newest state wait for a slow page, and leaves nobody without it", () => {
  FakeWindow.closeAll();
  const [quick, slow, closed] = [new FakeWindow(), new FakeWindow(), new FakeWindow()];
  // The second argument picks the states that go out even to a page that is behind, here "news".
  const lobby = new NewestState(
    "desktopNetplayLobbyStateChanged",
    ([{ errorMessage }]) => errorMessage === "news",
  );
  const tell = (errorMessage: string) =>
    lobby.tell({ errorMessage } as DesktopNetplayLobbyStateSnapshot);
  // Empties the list of calls, so each check sees only what was told since the one before.
  const listTold = ({ calls }: FakeWindow) =>
    calls.splice(0).map(([, , state]) => (state as DesktopNetplayLobbyStateSnapshot).errorMessage);
  const slowPage = Object.assign(slow.webContents, { bufferedAmount: 0 });
  tell("1");
  // With bytes waiting at the slow page, 2 and 3 are at first held back from both. Later the quick
  // page gets 3 alone.
  slowPage.bufferedAmount = 5;
  tell("2");
  tell("3");
  expect([quick, slow].map(listTold)).toEqual([["1"], ["1"]]);
  closed.close();
  vi.advanceTimersByTime(1000);
  expect([quick, slow].map(listTold)).toEqual([["3"], []]);
  tell("news");
  tell("4");
  expect([quick, slow].map(listTold)).toEqual([["news", "4"], ["news"]]);
  slowPage.bufferedAmount = 0;
  vi.advanceTimersByTime(1000);
  expect([quick, slow, closed].map(listTold)).toEqual([[], ["4"], ["1"]]);
  // Once everyone has the newest state, no timer may go on running.
  expect(vi.getTimerCount()).toBe(0);
});
