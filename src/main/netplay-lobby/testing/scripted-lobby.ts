import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import type { LibraryGame } from "@retrovane/shared/library";
import {
  type DesktopNetplayStateSnapshot,
  defaultDesktopNetplayStateSnapshot,
  type NetplayLobby,
  type NetplayLobbyPlayer,
} from "@retrovane/shared/netplay";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { app } from "electron";
import { onTestFinished, vi } from "vitest";
import {
  createTestSigner,
  startSocketServer,
  type TestConnection,
} from "../../backend/testing/test-socket-server.ts";
import { DesktopManagedLibraryPathResolver } from "../../library/managed/managed-library-paths.ts";
import { createTestLibrary } from "../../netplay/testing/test-games.ts";
import { ListenerSet } from "../../runner/listener-set.ts";
import { normalizeAppSettings } from "../../settings/app-settings.ts";
import { createDesktopNetplayLobby } from "../create-lobby.ts";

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

/** One player's back end, and the relay in the hands of the test. */
export async function startScriptedLobby({
  games = [],
  playerIndex = 0,
}: {
  games?: LibraryGame[];
  playerIndex?: number;
} = {}) {
  app.setPath("userData", await createTestFolder());
  const server = await startSocketServer();
  const paths = new DesktopManagedLibraryPathResolver();
  const libraryChanges = new ListenerSet<void>();
  const rooms = new ListenerSet<DesktopNetplayStateSnapshot>();
  let room = defaultDesktopNetplayStateSnapshot;
  const lookUp = vi.fn(async () => ({ metadata: null, metadataUpdate: null }) as never);
  const services = createDesktopNetplayLobby({
    desktopAppSettingsService: {
      getSettings: async () => {
        const settings = normalizeAppSettings({ netplay: { gamerTag: "Ann" } });
        return { ...settings, netplay: { ...settings.netplay, relayBaseUrl: server.address } };
      },
    },
    desktopLibrarySnapshotService: {
      ...createTestLibrary(...games),
      subscribeToChanges: (listener) => libraryChanges.add(listener),
    },
    desktopManagedLibraryPathResolver: paths,
    desktopNetplayCoordinator: {
      getSnapshot: () => room,
      subscribe: (listener) => rooms.add(listener),
    },
    desktopProtectedClientRequestSigner: createTestSigner(),
    desktopRemoteLibraryMetadataClient: { resolveLibraryGameMetadata: lookUp },
    platforms: defaultPlatformDescriptors,
  });
  const { desktopNetplayLobbyCoordinator: coordinator } = services;
  onTestFinished(() => {
    coordinator.leaveLobby({});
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
  server.replies["POST /v1/lobbies/AB12-CD/join"] = { lobby, playerIndex, resumeToken: "first" };

  const waitForConnection = async (count = 1): Promise<TestConnection> => {
    await waitUntil(() => server.connections.length >= count);
    return server.connections[count - 1] as TestConnection;
  };
  const welcome = (connection: TestConnection) => {
    const { eventSeq, lobbyEpoch } = lobby;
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
    ...services,
    coordinator,
    libraryChanges,
    lookUp,
    paths: paths.getPaths(),
    server,
    /** The relay's record of the lobby changes, and all hear of it. */
    change: (changes: Partial<NetplayLobby>) => {
      lobby = { ...lobby, ...changes, eventSeq: lobby.eventSeq + 1 };
      const { eventSeq, lobbyEpoch } = lobby;
      server.connections.at(-1)?.send({ eventSeq, lobby, lobbyEpoch, type: "lobbyStateChanged" });
    },
    join: async () => {
      const joined = coordinator.joinLobby({ inviteCode: "AB12-CD" });
      const connection = await waitForConnection(server.connections.length + 1);
      welcome(connection);
      await joined;
      return connection;
    },
    setRoomPhase: (phase: DesktopNetplayStateSnapshot["phase"]) => {
      room = { ...room, phase };
      rooms.notify(room);
    },
    waitForConnection,
    welcome,
  };
}

export type ScriptedLobby = Awaited<ReturnType<typeof startScriptedLobby>>;

/** Real sockets and files need real time, which a moved clock doesn't give. */
export async function waitUntil(isDone: () => boolean): Promise<void> {
  while (!isDone()) await new Promise((resolve) => setImmediate(resolve));
}

export function listReceived(connection: TestConnection): Record<string, unknown>[] {
  return connection.received.map((text) => JSON.parse(text));
}
