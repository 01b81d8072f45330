/*
 * Maps a page's metadata requests onto the enrichment service and keeps no state of its own.
 */
import type { DesktopLibraryEnrichmentService } from "../metadata/library-enrichment.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createMetadataHandlers({
  desktopLibraryEnrichmentService: enrichment,
}: {
  desktopLibraryEnrichmentService: DesktopLibraryEnrichmentService;
}): PageRequestHandlers<"metadata"> {
  // The arrow functions keep the service as `this`, which bare method references would lose.
  return {
    getLibraryMetadataEnrichmentProgress: () => enrichment.getProgressSnapshot(),
    refreshMissingLibraryGameMetadata: () => enrichment.refreshMissingLibraryGameMetadata(),
    resolveLibraryGameMetadata: (request) => enrichment.resolveLibraryGameMetadata(request),
  };
}
