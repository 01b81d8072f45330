/*
 * Wires up the cheat features of the main process around a single cheat set file. The object for
 * the running game and the cheat service share that file, and the service is given the same
 * running-game object whose syncAtStart goes out to the caller. What is held back when a game
 * starts is therefore the state that the service works with later.
 */
import type { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import type { DesktopLibrary } from "../library/create-library.ts";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import type { RunnerProcessManager } from "../runner/runner-process-manager.ts";
import type { ServiceSigners } from "../security/choose-request-signer.ts";
import type { DesktopAppSettingsService } from "../settings/app-settings.ts";
import { DesktopRemoteCheatCatalogClient } from "./cheat-catalog-client.ts";
import { DesktopCheatService } from "./cheat-service.ts";
import { DesktopCheatSetFile } from "./cheat-set-file.ts";
import { RunningGameCheats } from "./running-cheats.ts";

interface CheatDependencies extends ServiceSigners {
  desktopAppSettingsService: DesktopAppSettingsService;
  desktopManagedLibraryPathResolver: DesktopManagedLibraryPathResolver;
  desktopServiceConfigurationSnapshotService: DesktopServiceConfigurationSnapshotService;
  library: DesktopLibrary;
  runnerProcessManager: RunnerProcessManager;
}

export function createDesktopCheats(services: CheatDependencies) {
  const { library } = services;
  const file = new DesktopCheatSetFile(services.desktopManagedLibraryPathResolver);
  const runningCheats = new RunningGameCheats(file, services.runnerProcessManager);
  const catalog = new DesktopRemoteCheatCatalogClient(
    services.desktopServiceConfigurationSnapshotService,
    services,
    library.contentHasher,
  );
  // syncAtStart can leave its object here because it is an arrow function held in a field; an
  // ordinary method would lose its `this`.
  return {
    desktopCheatSetFile: file,
    desktopCheatService: new DesktopCheatService(
      file,
      catalog,
      runningCheats,
      library.snapshotService,
      services.desktopAppSettingsService,
    ),
    syncStartupCheatsForActiveGame: runningCheats.syncAtStart,
  };
}
