/*
 * Builds the objects behind the multiplayer lobby and wires them together. Services from the
 * caller are passed through; the rest is created here once per call, and some of it is shared: the
 * ROM finder, the temporary storage and the HTTP client each serve more than one object. Library
 * changes are led to the coordinator, and the caller gets back the four objects that it drives
 * itself.
 */
import type { PlatformDescriptor } from "@retrovane/shared/platform";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import type { DesktopLibrarySnapshotService } from "../library/snapshot/library-snapshot-service.ts";
import type { DesktopRemoteLibraryMetadataClient } from "../metadata/metadata-client.ts";
import type { DesktopNetplayFileHasher } from "../netplay/file-hasher.ts";
import { DesktopNetplayFileRelayTransferWorker } from "../netplay/file-relay/transfer-worker.ts";
import { DesktopNetplayHttpClient } from "../netplay/relay-http-client.ts";
import type { RunnerProcessManager } from "../runner/runner-process-manager.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";
import type { DesktopAppSettingsService } from "../settings/app-settings.ts";
import { BorrowedGameData } from "./borrowed-game-data.ts";
import { DesktopNetplayLobbyGameCandidateBuilder } from "./game-candidate-builder.ts";
import { LentRomFolders, type NetplayRooms } from "./lent-rom-folders.ts";
import { DesktopNetplayLobbyCoordinator } from "./lobby-coordinator.ts";
import { DesktopNetplayLocalRomFinder } from "./local-rom-finder.ts";
import { PublicLobbyDirectory } from "./public-lobby-directory.ts";
import { DesktopNetplayLobbyRomTransferService } from "./rom-transfer-service.ts";
import { DesktopNetplayTemporaryRomStorageService } from "./temporary-rom-storage.ts";

/**
 * Mostly narrowed to the methods that the lobby needs, so a test or another caller can hand in
 * small objects.
 */
interface LobbyDependencies {
  desktopAppSettingsService: Pick<DesktopAppSettingsService, "getSettings">;
  desktopLibrarySnapshotService: Pick<
    DesktopLibrarySnapshotService,
    "listKnownGames" | "subscribeToChanges"
  >;
  desktopManagedLibraryPathResolver: DesktopManagedLibraryPathResolver;
  /**
   * The same rooms go to the lent folders, the lobby coordinator and the clearing of borrowed
   * data, so all three judge by one state.
   */
  desktopNetplayCoordinator: NetplayRooms;
  /** The rooms share it: a large game is read once for both. */
  desktopNetplayFileHasher: DesktopNetplayFileHasher;
  desktopProtectedClientRequestSigner: DesktopRequestSigner;
  desktopRemoteLibraryMetadataClient: Pick<
    DesktopRemoteLibraryMetadataClient,
    "resolveLibraryGameMetadata"
  >;
  platforms: readonly PlatformDescriptor[];
  /**
   * Asked for the active session, whose saved data must not be cleared.
   */
  runnerProcessManager: Pick<RunnerProcessManager, "getStatusSnapshot">;
}

/** Where players meet before and after their games. */
export function createDesktopNetplayLobby(services: LobbyDependencies) {
  const {
    desktopAppSettingsService: appSettings,
    desktopLibrarySnapshotService: library,
    desktopNetplayFileHasher: hasher,
    desktopProtectedClientRequestSigner: signer,
  } = services;
  // Asks for the settings at each call, not once at creation, so turning multiplayer off takes
  // effect without building the lobby anew. It throws instead of returning a flag, so a caller
  // that awaits it first cannot go on by mistake.
  const requireNetplaySettings = async () => {
    const { netplay } = await appSettings.getSettings();
    if (!netplay.enabled) throw new Error("Multiplayer is turned off.");
    return netplay;
  };
  const httpClient = new DesktopNetplayHttpClient(signer);
  // Used by the coordinator and by the ROM transfer, which thus search the library through one
  // finder and one hasher.
  const localRomFinder = new DesktopNetplayLocalRomFinder(library, hasher);
  // Lent folders and transfers must work on the same storage, and the caller receives this very
  // instance too.
  const storage = new DesktopNetplayTemporaryRomStorageService(
    services.desktopManagedLibraryPathResolver,
  );
  const coordinator = new DesktopNetplayLobbyCoordinator({
    appSettings,
    candidateBuilder: new DesktopNetplayLobbyGameCandidateBuilder(
      library,
      hasher,
      services.platforms,
    ),
    httpClient,
    lentRomFolders: new LentRomFolders(storage, services.desktopNetplayCoordinator),
    localRomFinder,
    metadataClient: services.desktopRemoteLibraryMetadataClient,
    requireNetplaySettings,
    romTransferService: new DesktopNetplayLobbyRomTransferService(
      localRomFinder,
      storage,
      new DesktopNetplayFileRelayTransferWorker(hasher),
    ),
    rooms: services.desktopNetplayCoordinator,
    signer,
  });
  // A game that the lobby lacks may have just been added to the library. The subscription is made
  // once for each call of this function and its return value is not kept, so a second call would
  // leave two coordinators listening.
  library.subscribeToChanges(() => coordinator.lookForMissingGame());
  // The HTTP client, signer and settings check given to the directory are those of the
  // coordinator, so both refuse to work under the same condition.
  return {
    borrowedGameData: new BorrowedGameData(
      services.desktopManagedLibraryPathResolver,
      services.desktopNetplayCoordinator,
      services.runnerProcessManager,
    ),
    desktopNetplayLobbyCoordinator: coordinator,
    desktopNetplayTemporaryRomStorageService: storage,
    desktopPublicLobbyDirectory: new PublicLobbyDirectory(
      httpClient,
      signer,
      requireNetplaySettings,
    ),
  };
}
