import { createHash } from "node:crypto";
import { cp, mkdir, readdir, readFile, rename, rm } from "node:fs/promises";
import path from "node:path";
import { begunCoreFileName } from "./begun-core.ts";

const copiesFolderName = "earlier-saves";
const mostCopies = 20;
const temporaryName = /\.(bak|tmp)$/;

/**
 * Keeps what a game last saved by itself before something else replaces it: battery, clock and
 * memory cards together, since they belong to one moment. Each copy is named by its date.
 */
export async function keepSaveCopy(saveFolderPath: string, now = new Date()): Promise<void> {
  const files = await listSaves(saveFolderPath);
  if (files.length === 0) return;
  const copiesFolderPath = path.join(saveFolderPath, copiesFolderName);
  const copies = await readdir(copiesFolderPath).catch(() => []);
  const digest = await createDigest(saveFolderPath, files);
  if (copies.some((copy) => copy.endsWith(digest))) return;
  const name = `${now.toISOString().replace(/[:.]/g, "-")} ${digest}`;
  const unfinished = path.join(copiesFolderPath, `${name}.tmp`);
  await mkdir(unfinished, { recursive: true });
  try {
    for (const file of files) {
      await cp(path.join(saveFolderPath, file), path.join(unfinished, file), {
        preserveTimestamps: true,
      });
    }
    await rename(unfinished, path.join(copiesFolderPath, name));
  } catch (error) {
    await rm(unfinished, { force: true, recursive: true });
    throw error;
  }
  for (const spare of chooseSpareCopies([...copies, name].sort())) {
    await rm(path.join(copiesFolderPath, spare), { force: true, recursive: true });
  }
}

/**
 * Those that soon followed another, the oldest first. Trying out many states leaves as many copies
 * within minutes, which must not push out what was saved after hours of play.
 */
function chooseSpareCopies(copies: readonly string[]): string[] {
  const spare = copies.filter((name) => temporaryName.test(name)); // left by a runner that was killed
  const kept = copies
    .filter((name) => !temporaryName.test(name))
    .map((name) => ({ name, time: readTime(name) }));
  while (kept.length > mostCopies) {
    const gaps = kept.slice(1, -1).map(({ time }, index) => time - (kept[index]?.time ?? 0));
    const [copy] = kept.splice(gaps.indexOf(Math.min(...gaps)) + 1, 1);
    if (copy) spare.push(copy.name);
  }
  return spare;
}

function readTime(name: string): number {
  const [date, time = ""] = name.slice(0, 19).split("T");
  return Date.parse(`${date}T${time.replaceAll("-", ":")}Z`) || 0;
}

function isSpare(fileName: string): boolean {
  return temporaryName.test(fileName) || fileName === begunCoreFileName;
}

/** Without those of earlier times. */
export async function listSaves(folderPath: string): Promise<string[]> {
  const entries = await readdir(folderPath, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => entry.isFile() && !isSpare(entry.name))
    .map((entry) => path.relative(folderPath, path.join(entry.parentPath, entry.name)))
    .filter((file) => !file.startsWith(copiesFolderName + path.sep))
    .sort();
}

async function createDigest(folderPath: string, files: readonly string[]): Promise<string> {
  const hash = createHash("sha256");
  for (const file of files) {
    const content = await readFile(path.join(folderPath, file));
    hash.update(`${file}\n${content.length}\n`).update(content);
  }
  return hash.digest("hex").slice(0, 12);
}
