/*
 * Builds complete rooms and lobbies for tests, which name just the members they care about. Each
 * call makes new objects, so one test can't change another's.
 */
import type { NetplayLobby, NetplayRoom } from "@retrovane/shared/netplay";
import { desktopLobbyCapabilities } from "../lobby-requests.ts";

/**
 * The changes replace whole members and aren't merged deeper: whoever passes `session` must pass
 * all of it. Without changes this is a running room with both players connected, the host at index
 * 0 and the guest at index 1, and with epochs of 1, since 0 would count as nothing heard yet.
 */
export function createRoom(changes: Partial<NetplayRoom> = {}): NetplayRoom {
  return {
    eventSeq: 1,
    frameClock: { canonicalFrame: 0, nextReleaseFrame: 0 },
    inviteCode: "ABCD-EF",
    maxPlayers: 2,
    pause: null,
    players: (["host", "guest"] as const).map((role, playerIndex) => ({
      displayNumber: playerIndex + 1,
      inputConnected: true,
      lastSeenAgeMs: 0,
      occupied: true,
      playerIndex,
      role,
      runtimeState: "playing",
      status: "connected",
      supportsStateFileRelay: true,
    })),
    roomEpoch: 1,
    roomId: "room",
    session: {
      controller: { inputDelayFrames: 3 },
      core: { coreId: "snes9x", coreName: "snes9x", coreOptionsSha256: "", coreVersion: "1" },
      game: { contentKey: "", romSha256: "a".repeat(64), systemId: "snes", title: "Game" },
      hostAppVersion: "1.0.0",
      voice: null,
    },
    sessionEpoch: 1,
    status: "playing",
    ...changes,
  };
}

export function createLobby(changes: Partial<NetplayLobby> = {}): NetplayLobby {
  return {
    capabilities: desktopLobbyCapabilities(),
    eventSeq: 1,
    inviteCode: "ABCD-EF",
    lobbyEpoch: 1,
    lobbyId: "lobby",
    pendingLaunch: null,
    players: [],
    selectedGame: null,
    status: "open",
    ...changes,
  };
}
