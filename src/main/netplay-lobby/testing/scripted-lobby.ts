/*
 * Puts one lobby player in front of a socket server whose messages the test writes, so that the
 * relay's side can be played step by step. One lobby record in the closure serves as the relay's
 * truth: change replaces it and sends it, and welcome sends it as it stands. Joining takes a reply
 * to the request and then a welcome on the socket, while reconnecting repeats only the socket
 * part.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import type { NetplayLobby, NetplayLobbyPlayer } from "@retrovane/shared/netplay";
import { vi } from "vitest";
import {
  createTestSigner,
  startSocketServer,
  type TestConnection,
} from "../../backend/testing/test-socket-server.ts";
import { startLobbyPlayer } from "./lobby-player.ts";

const capabilities = {
  supportsLobby: true,
  supportsLobbyVoice: true,
  supportsMultiGameLobby: true,
  supportsTemporarySessionRomRelay: true,
};

export function createPlayer(
  playerIndex: number,
  changes: Partial<NetplayLobbyPlayer> = {},
): NetplayLobbyPlayer {
  // Index 0 is the host with number 1, index 1 a guest with number 2. The changes come last and
  // can override any of this, the role included.
  return {
    capabilities,
    color: "violet",
    connected: true,
    displayName: null,
    displayNumber: playerIndex + 1,
    occupied: true,
    playerIndex,
    role: playerIndex === 0 ? "host" : "guest",
    status: "connected",
    ...changes,
  };
}

/** One player, and the relay in the hands of the test. */
export async function startScriptedLobby({
  games,
  playerIndex = 0,
}: {
  games?: LibraryGame[];
  playerIndex?: number;
} = {}) {
  const server = await startSocketServer();
  const player = await startLobbyPlayer({
    games,
    relayBaseUrl: server.address,
    signer: createTestSigner(),
  });
  let lobby: NetplayLobby = {
    capabilities,
    eventSeq: 1,
    gameReadiness: [],
    inviteCode: "AB12-CD",
    lobbyEpoch: 1,
    lobbyId: "lobby-1",
    pendingLaunch: null,
    players: [createPlayer(0), createPlayer(1)],
    selectedGame: null,
    status: "open",
    voice: null,
  };
  // This keeps the lobby as it is now, because later changes make new objects. The welcome is what
  // brings the current record.
  server.replies["POST /v1/lobbies/AB12-CD/join"] = { lobby, playerIndex, resumeToken: "first" };

  // The count is a position that starts at 1: a count of 2 waits for the second connection and
  // returns that one.
  const waitForConnection = async (count = 1): Promise<TestConnection> => {
    await waitUntil(() => server.connections.length >= count);
    return server.connections[count - 1] as TestConnection;
  };
  const welcome = (connection: TestConnection) => {
    const { eventSeq, lobbyEpoch } = lobby;
    // The token contains the number of connections so far, so a later connection is given a
    // different one.
    connection.send({
      eventSeq,
      lobby,
      lobbyEpoch,
      resumeToken: `token ${server.connections.length}`,
      type: "lobbyJoined",
      yourPlayerIndex: playerIndex,
    });
  };
  return {
    ...player,
    /** The relay's record of the lobby changes, and the player hears of it. */
    change: (changes: Partial<NetplayLobby>) => {
      // The first change raises the number from 1 to 2, both in the record and in the message.
      // Without a connection the record still changes, and the next welcome delivers it.
      lobby = { ...lobby, ...changes, eventSeq: lobby.eventSeq + 1 };
      const { eventSeq, lobbyEpoch } = lobby;
      server.connections.at(-1)?.send({ eventSeq, lobby, lobbyEpoch, type: "lobbyStateChanged" });
    },
    join: async () => {
      const joined = player.coordinator.joinLobby({ inviteCode: "AB12-CD" });
      // The join is left pending here, so that the test can answer the connection it opens. The
      // count is taken before that connection exists, hence one more than now.
      const connection = await waitForConnection(server.connections.length + 1);
      welcome(connection);
      await joined;
      return connection;
    },
    /** After a break in which the relay's record may have changed. Needs a clock that can be moved. */
    reconnect: async (changes: Partial<NetplayLobby> = {}) => {
      server.connections.at(-1)?.socket.terminate();
      // The player must have noticed the break before the clock moves, or a timer it sets
      // afterwards would miss the move.
      await waitUntil(() => !player.coordinator.getSnapshot().connected);
      await vi.advanceTimersByTimeAsync(750);
      const connection = await waitForConnection(server.connections.length + 1);
      // Unlike change, this leaves eventSeq alone unless the test passes one, so the welcome can
      // carry a different lobby under the same number.
      lobby = { ...lobby, ...changes };
      welcome(connection);
      await waitUntil(() => player.coordinator.getSnapshot().connected);
      return connection;
    },
    server,
    waitForConnection,
    welcome,
  };
}

/** Real sockets and files need real time, which a moved clock doesn't give. */
export async function waitUntil(isDone: () => boolean): Promise<void> {
  // Each round gives the event loop a turn for sockets and files. There is no time limit here; a
  // condition that never comes true ends with the test's own timeout.
  while (!isDone()) await new Promise((resolve) => setImmediate(resolve));
}

export function listReceived(connection: TestConnection): Record<string, unknown>[] {
  // Parsed afresh from what has arrived so far; messages that come later need another call.
  return connection.received.map((text) => JSON.parse(text));
}
