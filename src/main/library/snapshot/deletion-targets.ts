/*
 * Turns a request to delete a game into ids with their sources, and those into absolute file
 * paths.
 */
import path from "node:path";
import type { LibraryGame, RomSourceDescriptor } from "@retrovane/shared/library";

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
  // A set of one disc is treated like a single game, under the requested id.
  if (discs.length > 1)
    return discs.map(({ libraryGameId, source }) => ({ id: libraryGameId, source }));
  return [{ id: requestedId, source: game?.source }];
}

/**
 * Targets without a source, or with one of another kind, add no path.
 */
export function resolveDeletedManagedSourcePaths(targets: readonly DeletionTarget[]): string[] {
  return targets.flatMap(({ source }) =>
    source?.kind === "file" ? [path.resolve(source.filePath)] : [],
  );
}
