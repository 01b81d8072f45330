/*
 * Feeds room and lobby snapshots to the rendered app and reads the toast queue to check what
 * followRoom lets the player know. The cases are a menu asked for during syncing, a game closed
 * while the lobby lives on or closes too, and a room that still waits for its guest.
 */
import {
  type DesktopNetplayPhase,
  defaultDesktopNetplayLobbyStateSnapshot,
  defaultDesktopNetplayStateSnapshot,
} from "@retrovane/shared/netplay";
import { act, cleanup } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { playingRunner, renderApp } from "./testing/render-app.tsx";

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test.each(["playing", "idle"] as const)(
  "whoever asks for the menu too early is told to wait until the room is %s, and no longer",
  async (lastPhase) => {
    // Fake timers have to be in place before the app is rendered, so that the timers it sets are
    // the ones advanced below.
    vi.useFakeTimers();
    const { application, tell } = renderApp({
      getRunnerStatusSnapshot: async () => playingRunner,
    });
    const isToldToWait = () =>
      application.toasts.store
        .getState()
        .toasts.some(({ title }) => title === "Multiplayer is syncing");
    const tellPhase = (phase: DesktopNetplayPhase) =>
      tell("desktopNetplayStateChanged", { ...defaultDesktopNetplayStateSnapshot, phase });
    await tellPhase("checkingCompatibility");
    act(() => application.pauseMenuActions.togglePauseMenu());
    await tellPhase("syncingState");
    // Three seconds pass while the room is still syncing, which shows that the toast lasts as long
    // as its cause.
    act(() => void vi.advanceTimersByTime(3000));
    expect(isToldToWait()).toBe(true);
    await tellPhase(lastPhase);
    act(() => void vi.advanceTimersByTime(1));
    expect(isToldToWait()).toBe(false);
  },
);

test("who comes back to the lobby reads who closed the game, and nothing of the lobby once that closes", async () => {
  // Leaving the room never gets an answer here, so the toasts can't depend on one.
  const { application, tell } = renderApp({ leaveDesktopNetplayRoom: () => new Promise(() => {}) });
  const { store } = application.toasts;
  const room = { ...defaultDesktopNetplayStateSnapshot, inviteCode: "ROOM-01" };
  const lobby = {
    ...defaultDesktopNetplayLobbyStateSnapshot,
    lobby: { lobbyId: "1", pendingLaunch: null, players: [], selectedGame: null },
    phase: "connected",
  };
  await tell("desktopNetplayStateChanged", { ...room, phase: "playing" });
  await tell("desktopNetplayLobbyStateChanged", lobby);
  // toMatchObject also compares the length of an array, so each of these checks proves that there
  // is exactly one toast.
  expect(store.getState().toasts).toMatchObject([{ title: "Game closed" }]);
  const errorMessage = "Player 1 left netplay.";
  await tell("desktopNetplayStateChanged", { ...room, errorMessage, phase: "error" });
  expect(store.getState().toasts).toMatchObject([
    { message: "You are back in the lobby.", title: "Player 1 left the game." },
  ]);
  // Closing the lobby changes only the message; the title still says who left.
  await tell("desktopNetplayLobbyStateChanged", { ...lobby, phase: "closed" });
  expect(store.getState().toasts).toMatchObject([
    {
      message: "The session was closed and you were returned to the library.",
      title: "Player 1 left the game.",
    },
  ]);
});

// The same snapshot goes to both roles. A guest passes through this phase while joining, so an
// empty list is expected there.
test.each([
  ["host", ["Multiplayer room open"]],
  ["guest", []],
] as const)("a %s in a room without a guest is told %j", async (role, titles) => {
  const { application, tell } = renderApp({ getRunnerStatusSnapshot: async () => playingRunner });
  await tell("desktopNetplayStateChanged", {
    ...defaultDesktopNetplayStateSnapshot,
    phase: "waitingForGuest",
    role,
    room: { players: [], status: "waitingForGuest" },
  });
  expect(application.toasts.store.getState().toasts.map(({ title }) => title)).toEqual(titles);
});
