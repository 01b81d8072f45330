import { readdir } from "node:fs/promises";
import path from "node:path";
import { letOthersRun } from "@retrovane/node-kit/slices";
import type { LibraryGame } from "@retrovane/shared/library";
import { supportsLibraryDiscSets } from "@retrovane/shared/platform";
import { coreNoteFileName, isGameSave, listFoldersOfSaves } from "../managed/game-saves.ts";
import { readGameFolder } from "../managed/managed-game-folder.ts";
import type { DesktopManagedLibraryPaths } from "../managed/managed-library-paths.ts";
import { isPlayed, leastPlayedSeconds } from "./disc-set-leader.ts";

/** Saves that go on under another name are dated back by the runner. */
const formerSavesTime = Date.UTC(1981);
const unreadable = { ctimeMs: 0, mtimeMs: 0, size: 0 };

/**
 * Completes the play time of discs by what they have saved: that outlives a deletion, and comes back
 * from any backup.
 */
export async function withSavedPlay(
  games: readonly LibraryGame[],
  paths: DesktopManagedLibraryPaths,
): Promise<LibraryGame[]> {
  const discs = new Map(
    games
      .filter((game) => supportsLibraryDiscSets(game.systemId) && !isPlayed(game))
      .map((game) => [game.id, game]),
  );
  const lastSaves = new Map<string, number>();
  const playedIds = new Set<string>();
  for (const folderPath of await listFoldersOfSaves(paths, listNames)) {
    const hasStates = path.dirname(folderPath) !== paths.coreSaveDataDirectoryPath;
    for (const id of await listNames(folderPath)) {
      const disc = discs.get(id);
      if (!disc) continue;
      await letOthersRun();
      const files = readGameFolder(path.join(folderPath, id), unreadable);
      for (const [name, { mtimeMs: time }] of files) {
        if (!isGameSave(name) || time === 0) continue;
        lastSaves.set(id, Math.max(time, lastSaves.get(id) ?? 0));
        const isKeptState = hasStates && path.parse(name).name !== "autosave";
        const isMeasured = disc.playMetrics.lastPlayedAt !== null;
        const begunAt = files.get(coreNoteFileName)?.mtimeMs ?? (isMeasured ? time : 0);
        if (isKeptState || isOfAnotherTime(time, begunAt)) playedIds.add(id);
      }
    }
  }
  return games.map((game) => {
    const time = lastSaves.get(game.id);
    if (!time) return game;
    const { lastPlayedAt, secondsPlayed } = game.playMetrics;
    const playMetrics = {
      ...game.playMetrics,
      lastPlayedAt: lastPlayedAt ?? new Date(time).toISOString(),
      secondsPlayed: playedIds.has(game.id) ? leastPlayedSeconds : secondsPlayed,
    };
    return { ...game, playMetrics };
  });
}

/** Many cores make an empty memory card as soon as the game is opened: that is no sign of play. */
function isOfAnotherTime(savedAt: number, begunAt: number): boolean {
  return savedAt > formerSavesTime && Math.abs(savedAt - begunAt) >= leastPlayedSeconds * 1000;
}

/** An unreadable folder counts as empty. */
function listNames(folderPath: string): Promise<string[]> {
  return readdir(folderPath).catch(() => []);
}
