/*
 * Puts the app's stores into fixed netplay states so that the lobby screens can be shown without a
 * connection. One function fills in a joined room with chat, voice and a running transfer; the
 * other opens the lobby window with a list of public lobbies. Both write straight to the stores of
 * the application they are given.
 */
import {
  defaultDesktopNetplayLobbyStateSnapshot,
  initialNetplayVoiceGrantState,
  type NetplayLobby,
  type NetplayLobbyPlayer,
  type NetplayPublicLobbySummary,
} from "@retrovane/shared/netplay";
import type { Application } from "../../src/app/root/create-application.ts";
import { sampleGames } from "./games.ts";

const capabilities = {
  supportsLobby: true,
  supportsLobbyVoice: true,
  supportsMultiGameLobby: true,
  supportsTemporarySessionRomRelay: true,
};

/**
 * A null name makes an empty seat. Position is the player index, which colors follows as well.
 */
const names = ["marisol", "otto", null, null];
const colors = ["violet", "#63d3e3", "amber", "emerald"];

/**
 * Connected, occupied and status all derive from the name, so a seat cannot contradict itself.
 * Seat 0 is the host, and display numbers start at 1.
 */
const players = names.map(
  (displayName, playerIndex): NetplayLobbyPlayer => ({
    capabilities,
    color: colors[playerIndex] ?? "",
    connected: displayName !== null,
    displayName,
    displayNumber: playerIndex + 1,
    occupied: displayName !== null,
    playerIndex,
    role: playerIndex === 0 ? "host" : "player",
    status: displayName === null ? "empty" : "connected",
  }),
);

/**
 * Links the selected game, the readiness entries and the transfer; they must carry the same id to
 * speak of one game.
 */
const proposalId = "sample-proposal";

const lobby: NetplayLobby = {
  capabilities,
  eventSeq: 1,
  gameReadiness: [
    { detail: null, playerIndex: 0, proposalId, status: "ready", updatedAtMs: 0 },
    {
      detail: "The host shares the game for this session.",
      playerIndex: 1,
      proposalId,
      status: "missingRom",
      updatedAtMs: 0,
    },
  ],
  inviteCode: "KITE47",
  lobbyEpoch: 1,
  lobbyId: "sample-lobby",
  pendingLaunch: null,
  players,
  selectedGame: {
    game: { coreId: "snes9x", systemId: "snes", title: sampleGames[1]?.title ?? "" },
    proposalId,
  },
  status: "open",
  voice: { status: "available", statusDetail: null },
};

/**
 * Months count from zero, so 11 is December. The time is local, so the clock reads 20:14 in any
 * zone.
 */
const sentAtMs = new Date(2026, 11, 23, 20, 14).getTime();

/**
 * The viewer sits in seat 0, the host, which fits the upload role. Chat uses 1 - index, so seat 1
 * asks and seat 0 answers. The text doubles as message id, so no two messages may be equal.
 * Progress is a fraction: 1.4 of 2.1 million bytes is about 0.66.
 */
export function showLobbyRoom({ lobby: { store } }: Application): void {
  store.setState({
    modalOpen: true,
    snapshot: {
      ...defaultDesktopNetplayLobbyStateSnapshot,
      assignedPlayerIndex: 0,
      chatMessages: ["Can everybody hear me?", "Yes! The game is still on its way."].map(
        (body, index) => ({ body, messageId: body, playerIndex: 1 - index, sentAtMs }),
      ),
      connected: true,
      inviteCode: lobby.inviteCode,
      lobby,
      phase: "connected",
      transferProgress: {
        bytesComplete: 1_400_000,
        bytesTotal: 2_100_000,
        chunkIndex: 4,
        percentComplete: 0.66,
        phase: "uploading",
        proposalId,
        purpose: "temporary-rom",
        role: "upload",
        transferId: "sample-transfer",
      },
      voice: { ...initialNetplayVoiceGrantState, requested: true, roomAvailable: true },
    },
  });
}

const hosts = ["marisol", "otto", "junebug", "A player with a name that goes on and on"];

/**
 * Remainders of the index mix the cases: lobbies 1, 5 and 9 are full, while 0, 3, 6 and 9 have no
 * game and wait. Lobby 9 is therefore both full and without a game.
 */
export function showLobbySetup({ lobby: { store }, publicLobbies }: Application): void {
  store.setState({ modalOpen: true });
  publicLobbies.store.setState({
    publicLobbies: Array.from({ length: 12 }, (_, index): NetplayPublicLobbySummary => {
      const game = sampleGames[index % 5];
      const isFull = index % 4 === 1;
      return {
        createdAtMs: Date.now() - index * 400_000,
        hostedBy: hosts[index % hosts.length] ?? "",
        inviteCode: `KITE${index + 10}`,
        lobbyId: `sample-${index}`,
        maxPlayers: 2,
        openSlots: isFull ? 0 : 1,
        playerCount: isFull ? 2 : 1,
        selectedGame: game && index % 3 ? { systemId: "snes", title: game.title } : null,
        status: index % 3 ? "gameSelected" : "waiting",
      };
    }),
    publicLobbyListStatus: "ready",
  });
}
