/*
 * Checks the lobby's helper functions for names, avatars, readiness, voice and the public list.
 * Each test calls them directly with small objects, some of them cast because they hold only part
 * of the real type. The voice table sends each row through both voice functions, so a player's
 * card and the lobby's status are judged on the same state.
 */
import type {
  NetplayLobby,
  NetplayLobbyPlayer,
  NetplayPublicLobbySummary,
} from "@retrovane/shared/netplay";
import { expect, test } from "vitest";
import { initialDesktopVoiceControllerState } from "../voice/voice-state.ts";
import {
  createLobbyPlayerAvatarUrl,
  createLobbyPlayerDisplayName,
  createMultiplayerLobbyReadyStatusLabel,
  describeLobbyPlayer,
  hashString,
} from "./lobby-players.ts";
import {
  createLobbyPlayerVoicePresentation,
  createMultiplayerLobbyVoiceStatus,
} from "./lobby-voice.ts";
import { createPublicLobbyAgeLabel, filterAndSortPublicLobbies } from "./public-lobby-list.ts";

/**
 * The blank name forces the fallback to the title, and displayNumber 3 differs from playerIndex +
 * 1, so the tests show which of the two numbers wins.
 */
const player = {
  connected: true,
  displayName: " ",
  displayNumber: 3,
  occupied: true,
  playerIndex: 0,
  role: "host",
  status: "connected",
} as NetplayLobbyPlayer;

test("names players", () => {
  expect(createLobbyPlayerDisplayName(player, 0)).toBe("Player 3 / Host");
  expect(createLobbyPlayerDisplayName(undefined, 2)).toBe("Player 3");
  expect(describeLobbyPlayer(player, undefined)).toBe("Player 3");
  const away = { ...player, status: "reconnecting" } as const;
  expect(describeLobbyPlayer(away, "unknown")).toBe("Player 3 / Reconnecting / Checking");
});

test("asks for the same avatar as every other player's computer", () => {
  // map also passes an index and the array, which hashString ignores.
  expect(["a", "abc", ""].map(hashString)).toEqual([0xe40c292c, 0x1a47e90b, 0x811c9dc5]);
  // The whole address is pinned, since a change in seed, order or encoding would give players on
  // different builds different pictures. Index 1 without a player is named "Player 2".
  expect(createLobbyPlayerAvatarUrl("https://avatars.example", "abc", undefined, 1)).toBe(
    "https://avatars.example/9.x/pixel-art/svg?backgroundColor=090912&radius=50&seed=abc%3Ap2%3APlayer+2",
  );
});

test("counts who is ready for this game and there", () => {
  const ready = (playerIndex: number, proposalId: string) =>
    ({ playerIndex, proposalId, status: "ready" }) as const;
  // Player 0 is connected and ready for "now", player 1 is ready only for the earlier proposal,
  // and player 2 is ready but not connected. That leaves one ready out of two connected.
  const lobby = {
    gameReadiness: [ready(0, "now"), ready(1, "before"), ready(2, "now")],
    players: [0, 1, 2].map((playerIndex) => ({ connected: playerIndex < 2, playerIndex })),
    selectedGame: { proposalId: "now" },
  } as unknown as NetplayLobby;
  expect(createMultiplayerLobbyReadyStatusLabel(lobby)).toBe("1/2 ready");
  expect(createMultiplayerLobbyReadyStatusLabel({ ...lobby, selectedGame: null })).toBe(
    "Choose game",
  );
});

/**
 * A working voice room, from which each row below departs by the fields it names.
 */
const inRoom = {
  ...initialDesktopVoiceControllerState,
  connectionStatus: "connected",
  roomAvailable: true,
  roomRequested: true,
} as const;
const own = { isConnected: true, isLocal: true, isMuted: false };
const other = { ...own, isLocal: false };

// The columns are the player, the changed voice fields, the card's label and avatar, and the
// lobby's status. Rows with two causes fix which one wins: muted goes before speaking, and
// deafened before a single muted player. After a failed connection with the room still available,
// the card stays at "Mic ready" while the status says "Voice unavailable".
test.each([
  [own, { roomRequested: false }, "Voice off", "unavailable", "Voice off"],
  [own, { roomAvailable: false }, "Voice starting", "idle", "Voice starting"],
  [
    own,
    { roomAvailable: false, unavailableReason: "Full" },
    "Voice unavailable",
    "unavailable",
    "Voice unavailable",
  ],
  [own, { muted: true, speaking: true }, "Mic muted", "muted", "Voice live"],
  [own, { speaking: true }, "Speaking", "speaking", "Voice live"],
  [own, { connectionStatus: "failed" }, "Mic ready", "idle", "Voice unavailable"],
  [other, { speaking: true }, "Voice audible", "idle", "Voice live"],
  [{ ...other, isMuted: true }, { deafened: true }, "Playback muted", "muted", "Voice live"],
  [{ ...other, isMuted: true }, {}, "Player muted", "muted", "Voice live"],
  [{ ...other, isConnected: false }, {}, "Player away", "unavailable", "Voice live"],
] as const)("tells of voices: %o, %o", (who, changes, label, avatar, status) => {
  const voice = { ...inRoom, ...changes };
  expect(createLobbyPlayerVoicePresentation(who, voice)).toMatchObject({ avatar, label });
  expect(createMultiplayerLobbyVoiceStatus(voice).label).toBe(status);
});

test("finds and sorts public lobbies", () => {
  // createdAtMs equals the position in the list, so the results below can be read as positions.
  const lobbies = ["ann", "Zoe", "Ann"].map((hostedBy, index) => ({
    createdAtMs: index,
    hostedBy,
    inviteCode: `KITE4${index}`,
    selectedGame: index === 1 ? { systemId: "snes", title: "Neon Drift" } : null,
  })) as NetplayPublicLobbySummary[];
  const find = (query: string, sortKey: "host" | "recent") =>
    filterAndSortPublicLobbies(lobbies, query, sortKey).map(({ createdAtMs }) => createdAtMs);
  // Case is ignored: plain character order would put "Ann" and "Zoe" before "ann".
  expect(find("", "host")).toEqual([0, 2, 1]);
  // The query is trimmed and matched without case, and the newest lobby comes first.
  expect(find(" ANN ", "recent")).toEqual([2, 0]);
  // System, title and invite code are searched too; the lobbies without a game must not break
  // this.
  for (const query of ["snes", "drift", "kite41"]) expect(find(query, "host")).toEqual([1]);
});

test.each([
  [-5, "just now"],
  [59.9, "just now"],
  [61, "1m ago"],
  [3600, "1h ago"],
  [86_400, "1d ago"],
])("a lobby of %s seconds was opened %s", (seconds, label) => {
  expect(createPublicLobbyAgeLabel(0, seconds * 1000)).toBe(label);
});
