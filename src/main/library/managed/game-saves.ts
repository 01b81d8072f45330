import path from "node:path";
import { readGameFolder } from "./managed-game-folder.ts";

/** The core that the game's states need. */
export const coreNoteFileName = "core.txt";
export const earlierSavesFolderName = "earlier-saves";

/** Lies beside what a game saves. Alone it is no save: games that were merely started have it, too. */
const namesBesideSaves: readonly string[] = [
  "clock.rtc",
  coreNoteFileName,
  earlierSavesFolderName,
  "launched-name.txt",
];

/** Whether it is a battery save or a memory card, by its path seen from the game's folder. */
export function isGameSave(relativePath: string): boolean {
  const [name = ""] = relativePath.split(path.sep);
  return !namesBesideSaves.includes(name);
}

/** Zero for a game that has never saved by itself. A date to come is that of a clock set wrong. */
export function findLastGameSaveTime(folderPath: string): number {
  const now = Date.now();
  const saves = [...readGameFolder(folderPath)].filter(
    ([relativePath, { mtimeMs }]) => isGameSave(relativePath) && mtimeMs <= now,
  );
  return Math.max(0, ...saves.map(([, { mtimeMs }]) => mtimeMs));
}
