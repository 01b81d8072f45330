/*
 * Drives the whole app through the multiplayer window, with the desktop services replaced by
 * fakes. Each test starts with the window open on its setup side. Lobby state then arrives in one
 * of two ways: as the answer to a join, or as an event pushed through tellLobby.
 */
import {
  type DesktopNetplayLobbyStateSnapshot,
  defaultDesktopNetplayLobbyStateSnapshot,
  type NetplayLobby,
} from "@retrovane/shared/netplay";
import { act, cleanup, fireEvent, screen, waitFor } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { renderApp } from "../root/testing/render-app.tsx";

/**
 * Index 0 is the host and others are plain players; a seat that isn't connected also counts as
 * unoccupied. createPlayer(1, true) is a connected player with display number 2 and no name of its
 * own.
 */
const createPlayer = (playerIndex: number, connected: boolean) => ({
  color: "",
  connected,
  displayName: null,
  displayNumber: playerIndex + 1,
  occupied: connected,
  playerIndex,
  role: playerIndex === 0 ? "host" : "player",
  status: connected ? "connected" : "empty",
});
/**
 * There are two seats, filled from the first: createLobby(1) leaves one free, createLobby(2) is
 * full. The cast is needed because only some of the lobby's fields are given.
 */
const createLobby = (connectedCount: number) =>
  ({
    lobbyId: "1",
    players: [0, 1].map((index) => createPlayer(index, index < connectedCount)),
    selectedGame: null,
  }) as unknown as NetplayLobby;
const inLobby: DesktopNetplayLobbyStateSnapshot = {
  ...defaultDesktopNetplayLobbyStateSnapshot,
  assignedPlayerIndex: 1,
  connected: true,
  inviteCode: "ABCDEF",
  lobby: createLobby(2),
  phase: "connected",
};

const joinDesktopNetplayLobby = vi.fn();
const previewDesktopNetplayLobby = vi.fn();
const sendDesktopNetplayLobbyChat = vi.fn();
let app: ReturnType<typeof renderApp>;
let snapshot: DesktopNetplayLobbyStateSnapshot;
/**
 * Keeps the fake service's snapshot in step with the event, so that a later read gives the same
 * state as the push.
 */
const tellLobby = (next: DesktopNetplayLobbyStateSnapshot) => {
  snapshot = next;
  return app.tell("desktopNetplayLobbyStateChanged", next);
};

beforeEach(async () => {
  localStorage.setItem("retrovane.desktop.firstRunModalSeen", "true");
  // This also removes the answers set on the mocks, so the join's answer has to be set after it,
  // and a test sets any other it needs.
  vi.resetAllMocks();
  snapshot = defaultDesktopNetplayLobbyStateSnapshot;
  joinDesktopNetplayLobby.mockResolvedValue(inLobby);
  app = renderApp({
    getDesktopServiceConfigurationSnapshot: async () => ({ avatarServiceUrl: "http://avatars" }),
    getDesktopNetplayLobbyStateSnapshot: async () => snapshot,
    getLibrarySnapshot: async () => ({ libraryGames: [], watchFolders: [] }),
    joinDesktopNetplayLobby,
    previewDesktopNetplayLobby,
    sendDesktopNetplayLobbyChat,
  });
  // The button shows that the app has rendered; only then is the window opened.
  await screen.findByRole("button", { name: "Multiplayer" });
  act(() => app.application.lobby.openModal());
});
afterEach(cleanup);

const typeCode = (value: string) =>
  fireEvent.change(screen.getByRole("textbox", { name: "Invite code" }), { target: { value } });
const pressEnter = () =>
  fireEvent.keyDown(screen.getByRole("textbox", { name: "Invite code" }), { key: "Enter" });

test("shows a lobby before it is joined", async () => {
  previewDesktopNetplayLobby.mockResolvedValue({ inviteCode: "ABCD-EF", lobby: createLobby(1) });
  // Focus starts in a field that goes away with the setup dialog, so the last check proves that
  // the lobby dialog took the focus over.
  screen.getByRole("textbox", { name: "Invite code" }).focus();
  typeCode("abcde");
  pressEnter();
  // Five characters are an incomplete code, so Enter asks nothing; the sixth makes it complete.
  expect(previewDesktopNetplayLobby).not.toHaveBeenCalled();
  typeCode("abcdef");
  pressEnter();
  await screen.findByText("Lobby found");
  expect(joinDesktopNetplayLobby).not.toHaveBeenCalled();
  // The same key now joins, because a preview with a free seat is there.
  pressEnter();
  const room = await screen.findByRole("dialog", { name: "Multiplayer Lobby" });
  expect(room.contains(document.activeElement)).toBe(true);
});

test("doesn't join a full lobby, and asks again whether it still is", async () => {
  previewDesktopNetplayLobby.mockResolvedValue({ inviteCode: "ABCD-EF", lobby: createLobby(2) });
  typeCode("abcdef");
  pressEnter();
  await screen.findByText("Lobby full");
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Full" }).disabled).toBe(true);
  // The seat becomes free only in the service's answer. Enter has to ask for the preview again to
  // find out, and must not join in the same step.
  previewDesktopNetplayLobby.mockResolvedValue({ inviteCode: "ABCD-EF", lobby: createLobby(1) });
  pressEnter();
  await screen.findByText("Lobby found");
  expect(joinDesktopNetplayLobby).not.toHaveBeenCalled();
});

test("keeps a message that nobody got, and the lobby while its window is closed", async () => {
  await tellLobby(inLobby);
  const email = screen.getByRole<HTMLInputElement>("textbox", { name: "Email invite" });
  fireEvent.change(email, { target: { value: "friend@" } });

  sendDesktopNetplayLobbyChat.mockRejectedValue(new Error("Offline"));
  const field = screen.getByRole<HTMLInputElement>("textbox", { name: "Message the lobby" });
  fireEvent.change(field, { target: { value: "Hello" } });
  fireEvent.click(screen.getByRole("button", { name: "Send message" }));
  // The field is disabled while the message is on its way, so its return marks the point where the
  // failure has been dealt with.
  await waitFor(() => expect(field.disabled).toBe(false));
  expect(field.value).toBe("Hello");

  act(() => app.application.lobby.closeModal());
  expect(screen.queryByRole("dialog")).toBeNull();
  act(() => app.application.lobby.openModal());
  expect(screen.getByDisplayValue("friend@")).toBeTruthy();

  // The lobby record is still in this snapshot; the phase alone brings the setup dialog back.
  // Entering again must not show the address typed before the lobby closed.
  await tellLobby({ ...inLobby, phase: "closed" });
  expect(screen.getByRole("dialog", { name: "Start Multiplayer" })).toBeTruthy();
  await tellLobby(inLobby);
  expect(screen.queryByDisplayValue("friend@")).toBeNull();
});

test("shows each player's picture, or who they are where there is none", async () => {
  await tellLobby(inLobby);
  const avatar = screen.getByRole("img", { name: "Player 2 avatar" });
  const picture = avatar.querySelector("img") as HTMLImageElement;
  // Decoded, the seed is "1:p2:Player 2": lobby id, seat and display name, the last being the
  // fallback for a player without a name.
  expect(picture.src).toMatch(/^http:\/\/avatars\/9\.x\/.*seed=1%3Ap2%3APlayer\+2$/);
  fireEvent.error(picture);
  expect(avatar.textContent).toBe("P2");
});
