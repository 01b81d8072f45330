import type { LibraryGame, RomSourceDescriptor } from "@retrovane/shared/library";
import type { DesktopLibrarySnapshotServices } from "./library-snapshot-service.ts";
import { withoutPaths } from "./stored-paths.ts";

interface DeletionTarget {
  id: string;
  source?: RomSourceDescriptor;
}

/** Every disc of a game that comes on several. */
export function resolveDeleteLibraryGameTargets(
  game: LibraryGame | undefined,
  requestedId: string,
): DeletionTarget[] {
  const discs = game?.discSet?.discs ?? [];
  if (discs.length > 1)
    return discs.map(({ libraryGameId, source }) => ({ id: libraryGameId, source }));
  return [{ id: requestedId, source: game?.source }];
}

/**
 * Removes what the library has of the games; files elsewhere stay. No watch folder brings them back,
 * under whatever name: only an import of their files or of a backup does.
 */
export async function deleteGames(
  targets: readonly DeletionTarget[],
  services: DesktopLibrarySnapshotServices,
  leaveOut: (libraryGameIds: readonly string[]) => Promise<void>,
): Promise<void> {
  const { repository } = services;
  const { duplicateDetectionEnabled } = (await services.settingsFile.read()).appSettings.library;
  const shownIds = targets.map(({ id }) => id);
  // Hidden copies would take the deleted game's place.
  const gameIds = duplicateDetectionEnabled
    ? await repository.listEqualGameIds(shownIds)
    : shownIds;
  const deletedIds = [...gameIds, ...(await repository.readContentKeys(gameIds))];
  const markDeleted = () => services.metadataFile.deleteMany(deletedIds);
  const isMarked = await markDeleted().catch(() => false);
  await leaveOut(deletedIds);
  for (const id of gameIds) {
    await services.assetDeletionService.deleteGameAssets({ libraryGameId: id });
  }
  await repository.removeGames(gameIds);
  // A full disk has room for the record only now.
  if (!isMarked) await markDeleted();
  for (const id of gameIds) {
    await services.launchPreferencesFile.delete(id);
    await services.playMetricsFile.deleteEntry(id);
  }
  await services.discSetFile.deleteLibraryGameReferences(gameIds, await repository.listGameIds());
  const managedFilePaths = targets.flatMap(({ source }) =>
    source?.kind === "file" ? [source.filePath] : [],
  );
  await services.settingsFile.update((settings) => ({
    ...settings,
    importedSourcePaths: withoutPaths(settings.importedSourcePaths, managedFilePaths),
  }));
}
