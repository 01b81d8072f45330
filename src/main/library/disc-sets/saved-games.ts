import { readdir } from "node:fs/promises";
import path from "node:path";
import { letOthersRun } from "@retrovane/node-kit/slices";
import type { LibraryGame } from "@retrovane/shared/library";
import { supportsLibraryDiscSets } from "@retrovane/shared/platform";
import { isGameSave, listFoldersOfSaves } from "../managed/game-saves.ts";
import { readGameFolder } from "../managed/managed-game-folder.ts";
import type { DesktopManagedLibraryPaths } from "../managed/managed-library-paths.ts";

/**
 * Gives discs without play time the date of their last save or state: those outlive a deletion, and
 * come back from any backup.
 */
export async function withLastSaves(
  games: readonly LibraryGame[],
  paths: DesktopManagedLibraryPaths,
): Promise<LibraryGame[]> {
  const discs = games.filter(
    ({ playMetrics, systemId }) => !playMetrics.lastPlayedAt && supportsLibraryDiscSets(systemId),
  );
  const discIds = new Set(discs.map(({ id }) => id));
  const lastSaves = new Map<string, number>();
  for (const folderPath of await listFoldersOfSaves(paths, listNames)) {
    for (const id of await listNames(folderPath)) {
      if (!discIds.has(id)) continue;
      await letOthersRun();
      const time = findLastSaveTime(path.join(folderPath, id));
      lastSaves.set(id, Math.max(time, lastSaves.get(id) ?? 0));
    }
  }
  return games.map((game) => {
    const time = lastSaves.get(game.id);
    if (!time) return game;
    const lastPlayedAt = new Date(time).toISOString();
    return { ...game, playMetrics: { ...game.playMetrics, lastPlayedAt } };
  });
}

/** Zero if nothing was saved, or it can't be told for now. */
function findLastSaveTime(folderPath: string): number {
  const unreadable = { ctimeMs: 0, mtimeMs: 0, size: 0 };
  const files = [...readGameFolder(folderPath, unreadable)];
  return Math.max(0, ...files.map(([name, { mtimeMs }]) => (isGameSave(name) ? mtimeMs : 0)));
}

/** An unreadable folder counts as empty. */
function listNames(folderPath: string): Promise<string[]> {
  return readdir(folderPath).catch(() => []);
}
