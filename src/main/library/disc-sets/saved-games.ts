import { readdir } from "node:fs/promises";
import path from "node:path";
import { letOthersRun } from "@retrovane/node-kit/slices";
import { isGameSave, listFoldersOfSaves } from "../managed/game-saves.ts";
import { readGameFolder } from "../managed/managed-game-folder.ts";
import type { DesktopManagedLibraryPaths } from "../managed/managed-library-paths.ts";
import { isPlayed, type PlayedDisc, type SavedDisc } from "./disc-set-leader.ts";

interface Save {
  isAutosave: boolean;
  isState: boolean;
  savedAt: string;
}

const unreadable = { ctimeMs: 0, mtimeMs: 0, size: 0 };

/**
 * Those of the discs that were started. What one of `keptIds` has saved is worth keeping, for however
 * short a time it was played.
 */
export async function findSavedDiscs(
  discs: readonly PlayedDisc[],
  paths: DesktopManagedLibraryPaths,
  keptIds: readonly string[] = [],
): Promise<Map<string, SavedDisc>> {
  const unclearDiscs = discs.filter(({ playMetrics }) => !isPlayed(playMetrics));
  const savesById = await findSaves(new Set(unclearDiscs.map(({ id }) => id)), paths);
  const savedDiscs = new Map<string, SavedDisc>();
  for (const { id, playMetrics } of discs) {
    const saves = savesById.get(id) ?? [];
    const isMeasured = playMetrics.lastPlayedAt !== null;
    // A deletion forgets the play time, and leaves the saves. Else a memory card is no sign of play:
    // many cores make an empty one as soon as the game is opened.
    const isWorthKeeping = ({ isAutosave, isState }: Save) =>
      keptIds.includes(id) || (isState ? !isAutosave : !isMeasured);
    const hasKeptSaves = isPlayed(playMetrics) || saves.some(isWorthKeeping);
    const lastSavedAt = saves
      .map(({ savedAt }) => savedAt)
      .sort()
      .at(-1);
    const lastPlayedAt = playMetrics.lastPlayedAt ?? lastSavedAt ?? "";
    if (hasKeptSaves || lastPlayedAt) savedDiscs.set(id, { hasKeptSaves, id, lastPlayedAt });
  }
  return savedDiscs;
}

async function findSaves(
  ids: ReadonlySet<string>,
  paths: DesktopManagedLibraryPaths,
): Promise<ReadonlyMap<string, Save[]>> {
  const saves = new Map<string, Save[]>();
  if (ids.size === 0) return saves;
  for (const folderPath of await listFoldersOfSaves(paths, listNames)) {
    const isState = path.dirname(folderPath) !== paths.coreSaveDataDirectoryPath;
    for (const id of await listNames(folderPath)) {
      if (!ids.has(id)) continue;
      await letOthersRun();
      for (const [name, { mtimeMs }] of readGameFolder(path.join(folderPath, id), unreadable)) {
        if (!isGameSave(name) || mtimeMs === 0) continue;
        const isAutosave = path.parse(name).name === "autosave";
        const known = saves.get(id) ?? [];
        known.push({ isAutosave, isState, savedAt: new Date(mtimeMs).toISOString() });
        saves.set(id, known);
      }
    }
  }
  return saves;
}

/** An unreadable folder counts as empty. */
function listNames(folderPath: string): Promise<string[]> {
  return readdir(folderPath).catch(() => []);
}
