import { readFile, stat, utimes } from "node:fs/promises";
import path from "node:path";
import { writeFileAtomically } from "@retrovane/node-kit/atomic-file";
import { findSystemReason } from "@retrovane/node-kit/system-reason";
import type { RunnerLoadRomPayload } from "@retrovane/shared/emulation";
import { keepSaveCopy, launchedNameFileName, listSaves } from "./save-copies.ts";

/** The date of saves that go on under another name; some disks know no earlier one. */
const longAgo = new Date("1980-01-02");
/** Of a file that isn't there. */
const noTime = Number.NEGATIVE_INFINITY;
/** Of a playlist; another library may have known the game by another id. */
const gameIdPattern = /^[0-9a-f]{40}(?=\.)/;

/**
 * Many cores name their saves after the file that they are given. For a game that has got more discs
 * that is a playlist named by the game's id, and once its set is taken apart the disc again. Gives
 * the newest saves the name by which the core looks for them, once: the former files stay, and dates
 * can't always tell them from those that the game has written since.
 */
export async function bringSavesAlong(launch: RunnerLoadRomPayload): Promise<void> {
  const { runtimeDirectoryPaths, source } = launch;
  if (source.kind !== "file") return;
  const folderPath = runtimeDirectoryPaths.saveDirectoryPath;
  const { name } = path.parse(source.filePath);
  const noteFilePath = path.join(folderPath, launchedNameFileName);
  const formerName = await readFile(noteFilePath, "utf8").catch(() => null);
  if (formerName === name) return;
  const discNames = await listDiscNames(source.filePath);
  try {
    const saves = [];
    for (const file of await listSaves(folderPath)) {
      const fileName = path.basename(file);
      const discName = discNames.find((disc) => fileName.startsWith(`${disc}.`));
      const otherName = discName ?? gameIdPattern.exec(fileName)?.[0];
      if (!otherName || otherName === name) continue;
      const save = path.join(folderPath, file);
      const place = path.join(path.dirname(save), name + fileName.slice(otherName.length));
      saves.push({ place, placeTime: await readTime(place), save, time: await readTime(save) });
    }
    const newer = saves.filter(({ placeTime, time }) => time > placeTime);
    if (newer.some(({ placeTime }) => placeTime > noTime)) await keepSaveCopy(folderPath);
    for (const { place, save, time } of newer.sort((a, b) => a.time - b.time)) {
      await writeFileAtomically(place, await readFile(save), { backup: false });
      await utimes(place, new Date(time), new Date(time));
      // It stays for cores that always name their saves after the disc.
      await utimes(save, longAgo, longAgo).catch(() => {}); // another user's
    }
    if (saves.length > 0 || formerName !== null) {
      await writeFileAtomically(noteFilePath, name, { backup: false }).catch(() => {});
    }
  } catch (error) {
    const reason = findSystemReason(error as Error) ?? (error as Error).message;
    throw new Error(`The game's own save could not be taken over: ${reason}.`, { cause: error });
  }
}

async function listDiscNames(filePath: string): Promise<string[]> {
  if (path.extname(filePath).toLowerCase() !== ".m3u") return [];
  const playlist = await readFile(filePath, "utf8").catch(() => ""); // the game says so itself
  return playlist.split("\n").map((line) => path.parse(line.trim()).name);
}

async function readTime(filePath: string): Promise<number> {
  const status = await stat(filePath).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== "ENOENT") throw error;
  });
  return status?.mtime.getTime() ?? noTime;
}
