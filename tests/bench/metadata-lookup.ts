/*
 * Builds the library and the metadata services in this process, lets them look up every game once
 * and sends the cost to the parent. The first scan is done before any counter or clock starts, so
 * only the lookup is measured. Reloads are counted through a subscription and scans through a
 * wrapper around the scanning method.
 */
import { monitorEventLoopDelay } from "node:perf_hooks";
import { setTimeout as delay } from "node:timers/promises";
import { DesktopServiceConfigurationSnapshotService } from "../../src/main/backend/service-configuration.ts";
import { DesktopArtworkAssetImporter } from "../../src/main/library/artwork/artwork-asset-importer.ts";
import { DesktopManagedLibraryPathResolver } from "../../src/main/library/managed/managed-library-paths.ts";
import { createDesktopMetadata } from "../../src/main/metadata/create-metadata.ts";
import { createServiceAccess } from "../../src/main/security/create-service-access.ts";
import { createDesktopSettings } from "../../src/main/settings/create-settings.ts";
import { createLibrary } from "../library-process/library.ts";

/** What it cost to look up every game of a new library. */
export interface LookupCost {
  foundCount: number;
  longestPauseMs: number;
  /** How often the page was told to read the library anew. */
  reloadCount: number;
  scanCount: number;
  timeMs: number;
}

const library = createLibrary();
const { snapshotService } = library;
await library.directoryService.ensureReady();
await snapshotService.lookThroughWatchFolders();
const { libraryGames } = await snapshotService.getSnapshot();

const configuration = new DesktopServiceConfigurationSnapshotService();
const access = createServiceAccess(configuration);
access.secretStorage.open();
const { desktopLibraryEnrichmentService: enrichment } = createDesktopMetadata({
  ...access,
  ...createDesktopSettings(),
  desktopArtworkAssetImporter: new DesktopArtworkAssetImporter(
    new DesktopManagedLibraryPathResolver(),
  ),
  desktopServiceConfigurationSnapshotService: configuration,
  library,
});

let reloadCount = 0;
// The snapshot is read and turned into text on each change, so that this work shows in the pauses
// of the event loop too.
snapshotService.subscribeToChanges(async () => {
  reloadCount += 1;
  JSON.stringify(await snapshotService.getSnapshot()); // as it is sent to the page
});
let scanCount = 0;
/**
 * Bound to its object, the original still works when called through the wrapper. The wrapper is
 * put in place after the first scan, which is therefore not counted.
 */
const look = snapshotService.lookThroughWatchFolders.bind(snapshotService);
snapshotService.lookThroughWatchFolders = () => {
  scanCount += 1;
  return look();
};

const pauses = monitorEventLoopDelay({ resolution: 1 });
pauses.enable();
const start = performance.now();
enrichment.start();
// Waits before it looks, as the phase may still be idle just after the start. Looking every 50 ms
// can add about that much to the time.
do await delay(50);
while (enrichment.getProgressSnapshot().phase !== "idle");
const timeMs = performance.now() - start;
pauses.disable();

const { libraryGames: found } = await snapshotService.getSnapshot();
const cost: LookupCost = {
  foundCount: found.filter(({ coverAssetUrl }) => coverAssetUrl).length,
  longestPauseMs: pauses.max / 1e6,
  reloadCount,
  scanCount,
  timeMs,
};
// A fast lookup means nothing if games disappear on the way, so a different number ends the run
// without a result.
if (libraryGames.length !== found.length) throw new Error("Games were lost.");
// Exits only once the message has been handed over, since leaving at once could lose it.
process.send?.(cost, () => process.exit());
