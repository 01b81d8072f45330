/*
 * Builds the netplay services and connects them with each other and with what the app already has.
 * The coordinator gets nearly all of them in one object, and the diagnostics service is made last
 * because it needs the finished coordinator. The same runner serves launching, warm-up, snapshots
 * and diagnostics. No room is opened here; that waits for a call to the coordinator.
 */
import { shouldAutosaveOnExit } from "@retrovane/shared/settings";
import { app } from "electron";
import type { DesktopCheatService } from "../cheats/cheat-service.ts";
import type { DesktopSaveStateSlotService } from "../library/save-states/save-state-slots.ts";
import type { DesktopLibrarySnapshotService } from "../library/snapshot/library-snapshot-service.ts";
import type { GameLaunchServices } from "../runner/launch/launch-game.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";
import { DesktopNetplayCoordinator } from "./coordinator.ts";
import { DesktopNetplayDiagnosticsService } from "./diagnostics/diagnostics-service.ts";
import { DesktopNetplayFileHasher } from "./file-hasher.ts";
import { DesktopNetplayFileRelayTransferWorker } from "./file-relay/transfer-worker.ts";
import { RunnerFrameWaiter } from "./launch/frame-waiter.ts";
import { DesktopNetplaySessionLauncher } from "./launch/session-launcher.ts";
import { DesktopNetplaySessionWarmupService } from "./launch/session-warmup.ts";
import { DesktopNetplayStartingPointFileResolver } from "./launch/starting-point.ts";
import { DesktopNetplayModeGuard } from "./mode-guard.ts";
import { DesktopNetplayHttpClient } from "./relay-http-client.ts";
import { DesktopNetplayStateStore } from "./room/state-store.ts";
import { DesktopNetplayLibraryGameResolver, DesktopNetplayRoomMatcher } from "./room-matching.ts";
import { DesktopNetplayDescriptorBuilder } from "./session-descriptor-builder.ts";
import { DesktopNetplaySnapshotTransferService } from "./snapshots/snapshot-transfer.ts";
import { DesktopNetplaySystemDataHasher } from "./system-data-hasher.ts";

/**
 * Extends the launch services because the whole object goes on to the session launcher. The
 * settings, library paths and runner come from there too.
 */
interface NetplayDependencies extends GameLaunchServices {
  desktopCheatService: DesktopCheatService;
  desktopLibrarySnapshotService: DesktopLibrarySnapshotService;
  desktopProtectedClientRequestSigner: DesktopRequestSigner;
  desktopSaveStateSlotService: DesktopSaveStateSlotService;
}

/**
 * Each call makes a coordinator and a state store of its own, so call it once: two coordinators
 * would know nothing of each other's room.
 */
export function createDesktopNetplay(services: NetplayDependencies) {
  const {
    desktopLibrarySnapshotService: library,
    desktopManagedLibraryPathResolver: paths,
    desktopProtectedClientRequestSigner: signer,
    runnerProcessManager: runner,
  } = services;
  // One instance serves the descriptor builder, the system data hasher, the room matcher, the
  // snapshot transfer and its worker, and goes back to the caller as well.
  const hasher = new DesktopNetplayFileHasher();
  const desktopNetplayCoordinator = new DesktopNetplayCoordinator({
    appSettingsService: services.desktopAppSettingsService,
    appVersion: app.getVersion(),
    descriptorBuilder: new DesktopNetplayDescriptorBuilder(
      services.desktopCheatService,
      hasher,
      new DesktopNetplaySystemDataHasher(paths, hasher),
    ),
    launcher: new DesktopNetplaySessionLauncher(services),
    libraryGameResolver: new DesktopNetplayLibraryGameResolver(library),
    modeGuard: new DesktopNetplayModeGuard(),
    relay: new DesktopNetplayHttpClient(signer),
    roomMatcher: new DesktopNetplayRoomMatcher(library, hasher),
    runner,
    // A function and not a value, so that the settings are read when a room asks, and a change
    // made after start-up still counts.
    shouldAutosaveOnExit: async () => {
      const { gameplay } = await services.desktopAppSettingsService.getSettings();
      return shouldAutosaveOnExit(gameplay);
    },
    signer,
    snapshotTransferService: new DesktopNetplaySnapshotTransferService(
      paths,
      hasher,
      new DesktopNetplayFileRelayTransferWorker(hasher),
      runner,
    ),
    startingPoints: new DesktopNetplayStartingPointFileResolver(
      paths,
      services.desktopSaveStateSlotService,
    ),
    state: new DesktopNetplayStateStore(),
    warmupService: new DesktopNetplaySessionWarmupService(new RunnerFrameWaiter(runner), runner),
  });
  // The log folder is handed over as a function too, so its path is looked up when asked for and
  // not while netplay is being built.
  return {
    desktopNetplayCoordinator,
    desktopNetplayDiagnosticsService: new DesktopNetplayDiagnosticsService(
      desktopNetplayCoordinator,
      runner,
      () => app.getPath("logs"),
    ),
    desktopNetplayFileHasher: hasher,
  };
}
