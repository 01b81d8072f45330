/*
 * Maps a page's library requests onto the snapshot service, and the two artwork imports onto the
 * importer. It keeps no state and catches nothing, so a service's result or error goes on to
 * whoever called the handler. Shortening the replies is left to replyWithLibraryChanges, which can
 * wrap this whole set.
 */
import type { DesktopArtworkAssetImporter } from "../library/artwork/artwork-asset-importer.ts";
import type { DesktopLibrarySnapshotService } from "../library/snapshot/library-snapshot-service.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createLibraryHandlers({
  desktopArtworkAssetImporter: artwork,
  desktopLibrarySnapshotService: library,
}: {
  desktopArtworkAssetImporter: DesktopArtworkAssetImporter;
  desktopLibrarySnapshotService: DesktopLibrarySnapshotService;
}): PageRequestHandlers<"library"> {
  return {
    getLibrarySnapshot: () => library.getSnapshot(),
    // Gives the same snapshot as the request above. The two differ only by key, which
    // replyWithLibraryChanges looks at to send this one whole.
    getWholeLibrarySnapshot: () => library.getSnapshot(),
    reportLibraryShown: () => library.noteShown(),
    addImportedSources: () => library.addImportedSources(),
    addImportedSourcePaths: ({ importedSourcePaths }) =>
      library.addImportedSourcePaths(importedSourcePaths),
    // Here the payload is the path itself, whereas the request above wraps its paths in an object.
    removeImportedSource: (sourcePath) => library.removeImportedSource(sourcePath),
    addWatchFolder: () => library.addWatchFolder(),
    removeWatchFolder: (folderPath) => library.removeWatchFolder(folderPath),
    deleteLibraryGame: (request) => library.deleteLibraryGame(request),
    revealLibraryGameSource: (request) => library.revealLibraryGameSource(request),
    updateLibraryGameMetadata: (payload) => library.updateLibraryGameMetadata(payload),
    updateLibraryGameSystem: (payload) => library.updateLibraryGameSystem(payload),
    updateLibraryGameLaunchPreferences: (payload) =>
      library.updateLibraryGameLaunchPreferences(payload),
    updateLibraryGameDiscSet: (payload) => library.updateLibraryGameDiscSet(payload),
    importArtworkAsset: (request) => artwork.importArtworkAsset(request),
    importArtworkAssetFromUrl: (request) => artwork.importArtworkAssetFromUrl(request),
  };
}
