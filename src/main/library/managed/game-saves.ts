import path from "node:path";
import { readGameFolder } from "./managed-game-folder.ts";
import type { DesktopManagedLibraryPaths } from "./managed-library-paths.ts";

/** The core that the game's states need. */
export const coreNoteFileName = "core.txt";
export const earlierSavesFolderName = "earlier-saves";

/** Lies beside what a game saves. Alone it is no save: games that were merely started have it, too. */
const namesBesideSaves: readonly string[] = [
  coreNoteFileName,
  earlierSavesFolderName,
  "launched-name.txt",
  "stand-in.txt",
];
/** Cores whose clocks differ have a file each. */
const clockFileName = /^clock(-\d+)?\.rtc$/;

/** Whether it is a battery save or a memory card, by its path seen from the game's folder. */
export function isGameSave(relativePath: string): boolean {
  const [name = ""] = relativePath.split(path.sep);
  return !namesBesideSaves.includes(name) && !clockFileName.test(name);
}

/** Where a game's states and saves outlive its deletion, each time in a folder named by its id. */
export async function listFoldersOfSaves(
  paths: DesktopManagedLibraryPaths,
  listNames: (folderPath: string) => Promise<string[]>,
): Promise<string[]> {
  const savesPath = paths.coreSaveDataDirectoryPath;
  const coreIds = await listNames(savesPath);
  return [
    paths.saveStateLibraryDirectoryPath,
    paths.saveStatesDirectoryPath,
    ...coreIds.map((coreId) => path.join(savesPath, coreId)),
  ];
}

/** Zero for a game that has never saved by itself. */
export function findLastGameSaveTime(folderPath: string): number {
  const saves = [...readGameFolder(folderPath)].filter(
    ([relativePath, { mtimeMs }]) => isGameSave(relativePath) && !isDateToCome(mtimeMs),
  );
  return Math.max(0, ...saves.map(([, { mtimeMs }]) => mtimeMs));
}

/** As a clock that was set wrong has left it. Files know parts of the millisecond that it is now. */
export function isDateToCome(mtimeMs: number): boolean {
  return Math.floor(mtimeMs) > Date.now();
}
