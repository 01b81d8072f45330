/*
 * Builds the metadata services and connects them to the library. One client does the look-ups for
 * the queue, and the enrichment service works on top of both. What the queue stores goes into the
 * library's own metadata file, and its announcements pass through a limiter before they reach the
 * library's listeners.
 */
import type { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import type { DesktopArtworkAssetImporter } from "../library/artwork/artwork-asset-importer.ts";
import type { DesktopLibrary } from "../library/create-library.ts";
import type { ServiceSigners } from "../security/choose-request-signer.ts";
import type { DesktopAppSettingsService } from "../settings/app-settings.ts";
import type { DesktopTelemetryService } from "../telemetry/telemetry-service.ts";
import { atMostEvery } from "./at-most-every.ts";
import { DesktopLibraryEnrichmentService } from "./library-enrichment.ts";
import { DesktopRemoteLibraryMetadataClient } from "./metadata-client.ts";
import { DesktopRemoteArtworkImportService } from "./remote-artwork-import.ts";
import { DesktopLibraryMetadataResolutionQueue } from "./resolution-queue.ts";

/** The page reads the whole library after each. */
const announcementIntervalMs = 1_000;

/**
 * Includes the signers, so the same object can be passed on as a whole to the client and to the
 * artwork import.
 */
interface MetadataDependencies extends ServiceSigners {
  desktopAppSettingsService: DesktopAppSettingsService;
  desktopArtworkAssetImporter: DesktopArtworkAssetImporter;
  desktopServiceConfigurationSnapshotService: DesktopServiceConfigurationSnapshotService;
  desktopTelemetryService: DesktopTelemetryService;
  library: DesktopLibrary;
}

/** Titles, genres and covers from the maker's metadata service. */
export function createDesktopMetadata(services: MetadataDependencies) {
  const { desktopAppSettingsService, desktopArtworkAssetImporter, library } = services;
  // Takes the library's own content hasher instead of making a second one.
  const client = new DesktopRemoteLibraryMetadataClient(
    services.desktopServiceConfigurationSnapshotService,
    services,
    services.desktopTelemetryService,
    new DesktopRemoteArtworkImportService(services, desktopArtworkAssetImporter),
    library.contentHasher,
  );
  // Batches stored at 0, 300 and 600 ms are announced twice: at once, and at 1000 ms for the other
  // two together.
  const queue = new DesktopLibraryMetadataResolutionQueue({
    appSettings: desktopAppSettingsService,
    artworkImporter: desktopArtworkAssetImporter,
    announceChange: atMostEvery(announcementIntervalMs, () => library.changes.notifyChanged()),
    library: library.snapshotService,
    metadataClient: client,
    metadataFile: library.metadataFile,
  });
  // The queue isn't handed out, so callers reach it only through the enrichment service. The
  // client is the very one that the queue uses.
  return {
    desktopLibraryEnrichmentService: new DesktopLibraryEnrichmentService(
      library.snapshotService,
      queue,
      client,
      desktopAppSettingsService,
    ),
    desktopRemoteLibraryMetadataClient: client,
  };
}
