import { createHash } from "node:crypto";
import { cp, mkdir, readdir, readFile, rm } from "node:fs/promises";
import path from "node:path";
import { renamePatiently } from "@retrovane/node-kit/held-files";
import { begunCoreFileName, standInFileName } from "./begun-core.ts";

/** Names the file that the game was last started with, where its saves have more than one name. */
export const launchedNameFileName = "launched-name.txt";
const noteNames = [begunCoreFileName, launchedNameFileName, standInFileName];
const copiesFolderName = "earlier-saves";
const mostCopies = 20;
const newestCopies = 5;
const temporaryName = /\.(bak|tmp)$/;

interface SaveCopy {
  digest: string;
  name: string;
  /** Grows with every copy, whatever the clock says. Older versions left it out. */
  number: number;
  time: number;
}

/**
 * Keeps what a game last saved by itself before something else replaces it: battery, clock and
 * memory cards together, since they belong to one moment.
 */
export async function keepSaveCopy(saveFolderPath: string, now = new Date()): Promise<void> {
  const files = await listSaves(saveFolderPath);
  const lastingFiles = files.filter((file) => !isClock(file));
  if (lastingFiles.length === 0) return;
  const copiesFolderPath = path.join(saveFolderPath, copiesFolderName);
  await mkdir(copiesFolderPath, { recursive: true });
  const names = await readdir(copiesFolderPath);
  const copies = names.flatMap(readCopyName).sort(compareCopies);
  const digest = await createDigest(saveFolderPath, lastingFiles);
  const number = (copies.at(-1)?.number ?? 0) + 1;
  const name = `${now.toISOString().replace(/[:.]/g, "-")} ${digest} ${number}`;
  const filePath = path.join(copiesFolderPath, name);
  const equalCopy = copies.find((copy) => copy.digest === digest);
  if (equalCopy) {
    const equalPath = path.join(copiesFolderPath, equalCopy.name);
    await renamePatiently(equalPath, filePath).catch(() => {}); // it is kept
    return;
  }
  const unfinished = `${filePath}.tmp`;
  try {
    for (const file of files) {
      await cp(path.join(saveFolderPath, file), path.join(unfinished, file), {
        preserveTimestamps: true,
      });
    }
    await renamePatiently(unfinished, filePath);
  } catch (error) {
    await rm(unfinished, { force: true, recursive: true });
    throw error;
  }
  const leftovers = names.filter((left) => temporaryName.test(left)); // of a runner that was killed
  const spare = chooseSpareCopies([...copies, ...readCopyName(name)]);
  for (const spareName of [...leftovers, ...spare]) {
    const sparePath = path.join(copiesFolderPath, spareName);
    await rm(sparePath, { force: true, recursive: true }).catch(() => {}); // the new copy is there
  }
}

/**
 * The first and the newest stay. The others thin out with their age, so that trying out many states
 * within minutes doesn't push out what was saved after hours of play.
 */
function chooseSpareCopies(copies: readonly SaveCopy[]): string[] {
  let elapsed = 0;
  const kept = copies.map(({ name, time }, index) => {
    elapsed += Math.abs(time - (copies[index - 1]?.time ?? time)); // clocks are set back, too
    return { elapsed, name };
  });
  const spare: string[] = [];
  while (kept.length > mostCopies) {
    const gaps = kept.slice(1, -newestCopies).map((copy, index) => {
      const gap = (kept[index + 2]?.elapsed ?? 0) - (kept[index]?.elapsed ?? 0);
      return gap / Math.max(1, elapsed - copy.elapsed);
    });
    const [copy] = kept.splice(gaps.indexOf(Math.min(...gaps)) + 1, 1);
    if (copy) spare.push(copy.name);
  }
  return spare;
}

function readCopyName(name: string): SaveCopy[] {
  const parts = /^(\d{4}-\d\d-\d\d)T(\d\d)-(\d\d)-(\d\d)\S* (\w+)(?: (\d+))?$/.exec(name);
  if (!parts) return [];
  const [, date, hours, minutes, seconds, digest = "", number = "0"] = parts;
  const time = Date.parse(`${date}T${hours}:${minutes}:${seconds}Z`);
  return [{ digest, name, number: Number(number), time }];
}

function compareCopies(a: SaveCopy, b: SaveCopy): number {
  return a.number - b.number || a.time - b.time;
}

/** It always goes on, so what else is saved decides whether anything is new. */
export function isClock(fileName: string): boolean {
  return /^clock(-\d+)?\.rtc$/.test(fileName);
}

function isSpare(fileName: string): boolean {
  return temporaryName.test(fileName) || noteNames.includes(fileName);
}

/** Without those of earlier times. */
export async function listSaves(folderPath: string): Promise<string[]> {
  const entries = await readdir(folderPath, { withFileTypes: true });
  const lists = entries.map(async (entry) => {
    const { name } = entry;
    if (entry.isFile()) return isSpare(name) ? [] : [name];
    if (!entry.isDirectory() || name === copiesFolderName) return [];
    const files = await listSaves(path.join(folderPath, name)).catch(ignoreForbidden);
    return files.map((file) => path.join(name, file));
  });
  return (await Promise.all(lists)).flat().sort();
}

/** No game saves where it isn't let in. */
function ignoreForbidden(error: NodeJS.ErrnoException): string[] {
  if (["EACCES", "EPERM"].includes(String(error.code))) return [];
  throw error;
}

async function createDigest(folderPath: string, files: readonly string[]): Promise<string> {
  const hash = createHash("sha256");
  for (const file of files) {
    const content = await readFile(path.join(folderPath, file));
    hash.update(`${file}\n${content.length}\n`).update(content);
  }
  return hash.digest("hex").slice(0, 12);
}
