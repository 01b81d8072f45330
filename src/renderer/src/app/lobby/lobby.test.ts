/*
 * Drives a Lobby against a back end of mocks and looks at three results: the requests made, the
 * titles of the toasts shown and the state in lobby.store. The mocks live as long as the module,
 * while the lobby and the list of toasts are made anew before each test. Snapshots reach the lobby
 * as the replies of mocks or are pushed in through tell.
 */
import {
  type DesktopNetplayLobbyStateSnapshot,
  defaultDesktopNetplayLobbyStateSnapshot,
  type NetplayLobby,
} from "@retrovane/shared/netplay";
import { beforeEach, expect, test, vi } from "vitest";
import type { DesktopToast } from "../toasts/toast-queue.ts";
import { Lobby } from "./lobby.ts";

const slot3 = { kind: "saveStateSlot", saveDataMode: "singlePlayer", slotId: "slot-3" } as const;
/**
 * A lobby with one connected player who has chosen a game but is not ready, which is what blocks
 * the launch in the last test.
 */
const joined: DesktopNetplayLobbyStateSnapshot = {
  ...defaultDesktopNetplayLobbyStateSnapshot,
  assignedPlayerIndex: 0,
  connected: true,
  inviteCode: "ABCD-EF",
  lobby: {
    gameReadiness: [{ detail: null, playerIndex: 0, proposalId: "1", status: "notReady" }],
    players: [{ connected: true, occupied: true, playerIndex: 0, role: "host" }],
    selectedGame: { game: { systemId: "snes", title: "Star Orchard" }, proposalId: "1" },
  } as unknown as NetplayLobby,
  phase: "connected",
  selectedLocalLibraryGameId: "game",
};
/**
 * Filled by the stub below when the lobby subscribes, so it can be called only after beforeEach
 * has set the lobby up.
 */
let tell: (snapshot: DesktopNetplayLobbyStateSnapshot) => void;
let toasts: string[];
const backEnd = {
  createDesktopNetplayLobby: vi.fn(async () => joined),
  emailDesktopNetplayInvite: vi.fn(async () => ({ acceptedAt: null })),
  getDesktopNetplayLobbyStateSnapshot: vi.fn(async () => defaultDesktopNetplayLobbyStateSnapshot),
  joinDesktopNetplayLobby: vi.fn(async () => joined),
  launchDesktopNetplayLobbyGame: vi.fn(async () => joined),
  onDesktopNetplayLobbyStateChanged: (listener: typeof tell) => {
    tell = listener;
  },
  previewDesktopNetplayLobby: vi.fn(async ({ inviteCode }) => ({ inviteCode })),
  selectDesktopNetplayLobbyLibraryGame: vi.fn(async () => lobby.store.getState().snapshot),
};
/**
 * A mock above reads this variable, but only when called, and by then beforeEach has assigned it.
 */
let lobby: Lobby;

beforeEach(() => {
  // Forgets recorded calls, so that each test can compare the full list of its own.
  vi.clearAllMocks();
  backEnd.getDesktopNetplayLobbyStateSnapshot.mockResolvedValue(
    defaultDesktopNetplayLobbyStateSnapshot,
  );
  toasts = [];
  lobby = new Lobby({
    ...backEnd,
    getVoiceMode: () => "pushToTalk",
    showToast: ({ title }: DesktopToast) => toasts.push(title),
  } as unknown as ConstructorParameters<typeof Lobby>[0]);
  lobby.start();
});

test("a preview stays as long as its code does, and nobody joins with half a code", async () => {
  // Five letters once the space is gone, one short of a full code, so joining ends in a toast
  // without a request.
  lobby.setInviteCodeInput("abcd e");
  await lobby.joinLobby();
  expect(toasts).toEqual(["Invite code required"]);
  lobby.setInviteCodeInput("abcdef");
  await lobby.previewLobby();
  // The typed code is put into capitals, with a hyphen after the fourth character.
  expect(lobby.store.getState().preview).toEqual({ inviteCode: "ABCD-EF" });
  lobby.setInviteCodeInput("abcdeg");
  expect(lobby.store.getState().preview).toBeUndefined();
  // The second call comes while the first is under way and must not send another request.
  await Promise.all([lobby.joinLobby(), lobby.joinLobby()]);
  expect(backEnd.joinDesktopNetplayLobby.mock.calls).toEqual([
    [{ displayName: "Player", inviteCode: "ABCD-EG" }],
  ]);
  // The field takes the code from the returned snapshot, "ABCD-EF", in place of the "abcdeg" that
  // was typed.
  expect(lobby.store.getState().inviteCodeInput).toBe("ABCD-EF");
});

test("another starting point is proposed for the same game", async () => {
  tell(joined);
  // No game is passed: "game" comes from selectedLocalLibraryGameId in the snapshot.
  await lobby.setSelectedStartingPoint(slot3, "Slot 3");
  expect(backEnd.selectDesktopNetplayLobbyLibraryGame.mock.calls).toEqual([
    [{ libraryGameId: "game", startingPoint: slot3, startStateLabel: "Slot 3" }],
  ]);
});

test("the last of several quick choices is proposed", async () => {
  tell(joined);
  let recognise = () => {};
  // Only the first request hangs until recognise is called; later ones use the ordinary mock,
  // which answers with the lobby's current snapshot.
  backEnd.selectDesktopNetplayLobbyLibraryGame.mockImplementationOnce(async () => {
    await new Promise<void>((resolve) => {
      recognise = resolve;
    });
    return joined;
  });
  // All three calls start before anything is awaited. The first must reach the back end at once,
  // or recognise would still be the empty function and the test would hang. While "large" waits,
  // "last" replaces "other", so two requests go out in place of three.
  const choices = ["large", "other", "last"].map((id) => lobby.selectLibraryGame(id));
  recognise();
  await Promise.all(choices);
  const chosen = backEnd.selectDesktopNetplayLobbyLibraryGame.mock.calls as unknown[][];
  expect(chosen).toEqual([[{ libraryGameId: "large" }], [{ libraryGameId: "last" }]]);
});

test("a lobby has voice as the settings say, unless the player has chosen", async () => {
  const getVoice = () => backEnd.createDesktopNetplayLobby.mock.lastCall as unknown as object[];
  await lobby.createLobbyForGame("game");
  // Nothing has been offered yet, so the lobby is created without voice.
  expect(getVoice()).toMatchObject([{ initialLibraryGameId: "game", voice: null }]);
  lobby.offerVoice(true);
  await lobby.createLobby();
  expect(getVoice()).toMatchObject([{ voice: { enabled: true, mode: "pushToTalk" } }]);
  // The player's own choice outlasts a later offer from the settings.
  lobby.setVoiceEnabledForNextLobby(false);
  lobby.offerVoice(true);
  expect(lobby.store.getState().voiceEnabledForNextLobby).toBe(false);
});

test("nothing is launched before everybody is ready, nor mailed to half an address", async () => {
  // The three refusals come in turn: no game yet, then a game whose only player is not ready, then
  // an address without a dot after the @.
  await lobby.launchSelectedGame();
  tell(joined);
  await lobby.launchSelectedGame();
  await lobby.emailInvite("friend@home");
  expect(toasts).toEqual(["No game selected", "Lobby not ready", "Email invite failed"]);
  expect(backEnd.launchDesktopNetplayLobbyGame).not.toHaveBeenCalled();
  // Blanks around the address are removed before sending, and the reply counts as success although
  // its acceptedAt is null.
  expect(await lobby.emailInvite(" friend@example.org ")).toBe(true);
  expect(backEnd.emailDesktopNetplayInvite).toHaveBeenCalledWith({
    gameTitle: "Star Orchard",
    inviteCode: "ABCD-EF",
    recipientEmail: "friend@example.org",
    systemName: "snes",
  });
});
