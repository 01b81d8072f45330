/*
 * Starts the lobby services of one simulated player in a folder of its own, with small objects in
 * place of the settings, the game room, the metadata client and the process manager. Tests act
 * through the returned coordinator and make outside events happen through the listener sets: a
 * change in the library or room is heard only when it is notified. It has to be called while a
 * test runs, because it registers a hook for that test's end.
 */
import path from "node:path";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import type { LibraryGame } from "@retrovane/shared/library";
import {
  type DesktopNetplayStateSnapshot,
  defaultDesktopNetplayStateSnapshot,
} from "@retrovane/shared/netplay";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { onTestFinished, vi } from "vitest";
import {
  DesktopManagedLibraryPathResolver,
  type DesktopManagedLibraryPaths,
} from "../../library/managed/managed-library-paths.ts";
import { ListenerSet } from "../../listener-set.ts";
import { DesktopNetplayFileHasher } from "../../netplay/file-hasher.ts";
import { createTestLibrary } from "../../netplay/testing/test-games.ts";
import type { DesktopRequestSigner } from "../../security/request-signer.ts";
import { normalizeAppSettings } from "../../settings/app-settings.ts";
import { createDesktopNetplayLobby } from "../create-lobby.ts";

/** Several players of one test don't share a folder. */
class PlayerPathResolver extends DesktopManagedLibraryPathResolver {
  constructor(private readonly folder: string) {
    super();
  }

  /**
   * Only the relay folder moves into the player's folder. The other paths stay those of the base
   * class.
   */
  override getPaths(): DesktopManagedLibraryPaths {
    const netplayRelayDirectoryPath = path.join(this.folder, "managed-library", ".netplay-relay");
    return { ...super.getPaths(), netplayRelayDirectoryPath };
  }
}

interface LobbyPlayerOptions {
  games?: LibraryGame[];
  gamerTag?: string;
  relayBaseUrl: string;
  signer: DesktopRequestSigner;
}

/** The lobby's back end on one player's computer. */
export async function startLobbyPlayer(options: LobbyPlayerOptions) {
  const { games = [], gamerTag = "Ann", relayBaseUrl, signer } = options;
  const folder = await createTestFolder();
  const paths = new PlayerPathResolver(folder);
  const libraryChanges = new ListenerSet<void>();
  const rooms = new ListenerSet<DesktopNetplayStateSnapshot>();
  let room = { ...defaultDesktopNetplayStateSnapshot, inviteCode: "ROOM-01" };
  // Answers each lookup with nothing found, and as a mock lets a test check the calls. The cast to
  // never fits whatever result type the client declares.
  const lookUp = vi.fn(async () => ({ metadata: null, metadataUpdate: null }) as never);
  const services = createDesktopNetplayLobby({
    desktopAppSettingsService: {
      getSettings: async () => {
        const settings = normalizeAppSettings({ netplay: { gamerTag } });
        // The address is put in after normalizing, so the services get it exactly as the test gave
        // it.
        return { ...settings, netplay: { ...settings.netplay, relayBaseUrl } };
      },
    },
    desktopLibrarySnapshotService: {
      ...createTestLibrary(...games),
      // Comes after the spread, so that it replaces a subscription the test library may bring
      // along.
      subscribeToChanges: (listener) => libraryChanges.add(listener),
    },
    desktopManagedLibraryPathResolver: paths,
    desktopNetplayCoordinator: {
      // Reads the variable anew on each call, and so returns the phase set last.
      getSnapshot: () => room,
      subscribe: (listener) => rooms.add(listener),
    },
    desktopNetplayFileHasher: new DesktopNetplayFileHasher(),
    desktopProtectedClientRequestSigner: signer,
    desktopRemoteLibraryMetadataClient: { resolveLibraryGameMetadata: lookUp },
    platforms: defaultPlatformDescriptors,
    runnerProcessManager: { getStatusSnapshot: () => ({ activeSession: null }) as never },
  });
  const { desktopNetplayLobbyCoordinator: coordinator } = services;
  // The hook runs after a failed test too, so a player doesn't stay in its lobby.
  onTestFinished(() => {
    coordinator.leaveLobby({});
  });
  return {
    coordinator,
    directory: services.desktopPublicLobbyDirectory,
    folder,
    libraryChanges,
    lookUp,
    relayFolder: paths.getPaths().netplayRelayDirectoryPath,
    setRoomPhase: (phase: DesktopNetplayStateSnapshot["phase"]) => {
      // A new object, not a change to the old one: snapshots handed out earlier keep their phase.
      // It is in place before the listeners run, so one that asks for the snapshot gets the same
      // room.
      room = { ...room, phase };
      rooms.notify(room);
    },
    storage: services.desktopNetplayTemporaryRomStorageService,
  };
}
