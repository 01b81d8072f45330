/*
 * Builds the desktop services and joins them into one flat object. The path resolver, the settings
 * and the service access come first, because the library and most later groups are made from them.
 * Those basics are gathered in one object, which is then handed to the functions for cheats,
 * metadata, netplay, lobby and backups, together with the groups they need. The order of the
 * statements is therefore the order of dependencies, and shared instances are passed on, not made
 * again.
 */
import {
  defaultPlatformDescriptors,
  filterDesktopPlatformDescriptorsForRuntime,
} from "@retrovane/shared/platform";
import { DesktopGamerTagService } from "./account/gamer-tag-service.ts";
import { DesktopNetplayInviteEmailService } from "./account/invite-email-service.ts";
import { DesktopPresenceService } from "./account/presence-service.ts";
import { DesktopServiceConfigurationSnapshotService } from "./backend/service-configuration.ts";
import { createDesktopBios } from "./bios/create-bios.ts";
import { createDesktopCheats } from "./cheats/create-cheats.ts";
import { createDesktopCloudBackupService } from "./cloud-backup/create-cloud-backup.ts";
import { DesktopArtworkAssetImporter } from "./library/artwork/artwork-asset-importer.ts";
import { createDesktopBackups } from "./library/backups/create-backups.ts";
import { createDesktopLibrary } from "./library/create-library.ts";
import { createSessionMedia } from "./library/create-session-media.ts";
import { DesktopManagedLibraryPathResolver } from "./library/managed/managed-library-paths.ts";
import { createDesktopMetadata } from "./metadata/create-metadata.ts";
import { createDesktopNetplay } from "./netplay/create-netplay.ts";
import { createDesktopNetplayLobby } from "./netplay-lobby/create-lobby.ts";
import { DesktopGameplayPowerSaveBlocker } from "./power/gameplay-power-save-blocker.ts";
import { createRunnerProcessManager } from "./runner/create-runner-process-manager.ts";
import { createServiceAccess } from "./security/create-service-access.ts";
import { createDesktopSettings } from "./settings/create-settings.ts";
import { TelemetryPlayMetricsFailureReporter } from "./telemetry/play-telemetry.ts";

/**
 * Derived from the function, so a service added to its result appears in the type by itself.
 */
export type DesktopServices = ReturnType<typeof createDesktopServices>;

/**
 * The composition root: builds every service of the back end, each once. Nothing starts here. Each
 * subject has its own function, which gets what it needs of those before it.
 */
export function createDesktopServices() {
  const platforms = filterDesktopPlatformDescriptorsForRuntime(defaultPlatformDescriptors, process);
  // One instance for all, handed to each part here that needs the library's paths.
  const desktopManagedLibraryPathResolver = new DesktopManagedLibraryPathResolver();
  const settings = createDesktopSettings();
  const desktopServiceConfigurationSnapshotService =
    new DesktopServiceConfigurationSnapshotService();
  // Must come before the library, whose failure reporter needs the telemetry service made here.
  const serviceAccess = createServiceAccess(desktopServiceConfigurationSnapshotService);
  const library = createDesktopLibrary(
    desktopManagedLibraryPathResolver,
    settings.desktopSettingsFile,
    platforms,
    new TelemetryPlayMetricsFailureReporter(serviceAccess.desktopTelemetryService),
  );
  // Kept in a variable of its own, because the runner's process manager below needs its save state
  // slots before the joined object exists.
  const sessionMedia = createSessionMedia(desktopManagedLibraryPathResolver);
  // What later groups can draw on. Where two spread groups share a member name, the later one wins
  // without a warning, so names must differ between the groups.
  const services = {
    ...createDesktopBios(desktopManagedLibraryPathResolver),
    ...serviceAccess,
    ...settings,
    ...sessionMedia,
    desktopArtworkAssetImporter: new DesktopArtworkAssetImporter(desktopManagedLibraryPathResolver),
    desktopLibrarySnapshotService: library.snapshotService,
    desktopGameplayPowerSaveBlocker: new DesktopGameplayPowerSaveBlocker(),
    desktopManagedLibraryPathResolver,
    desktopServiceConfigurationSnapshotService,
    library,
    runnerProcessManager: createRunnerProcessManager(
      desktopManagedLibraryPathResolver,
      sessionMedia.desktopSaveStateSlotService,
    ),
  };
  // Made before netplay and backups, which both get the cheat services.
  const cheats = createDesktopCheats(services);
  const metadata = createDesktopMetadata(services);
  // Comes before the lobby, which is built from the netplay and metadata services.
  const netplay = createDesktopNetplay({ ...services, ...cheats });
  return {
    ...services,
    ...cheats,
    ...metadata,
    ...netplay,
    ...createDesktopNetplayLobby({ ...services, ...metadata, ...netplay, platforms }),
    ...createDesktopBackups({
      ...services,
      ...cheats,
      // A function and not a value: the running game is looked up whenever it is called, since at
      // this point no session has begun. Without an active session it gives null.
      getRunningGameId: () =>
        services.runnerProcessManager.getStatusSnapshot().activeSession?.gameId ?? null,
    }),
    desktopCloudBackupService: createDesktopCloudBackupService(serviceAccess.secretStorage),
    desktopGamerTagService: new DesktopGamerTagService(
      desktopServiceConfigurationSnapshotService,
      serviceAccess.desktopProtectedClientRequestSigner,
    ),
    desktopNetplayInviteEmailService: new DesktopNetplayInviteEmailService(
      desktopServiceConfigurationSnapshotService,
      serviceAccess.desktopProtectedClientRequestSigner,
    ),
    desktopPresenceService: new DesktopPresenceService(services),
  };
}
