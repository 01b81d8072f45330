import { createHash } from "node:crypto";
import { cp, mkdir, readdir, readFile, rename, rm } from "node:fs/promises";
import path from "node:path";

const copiesFolderName = "before-load";
const mostCopies = 10;
const temporaryName = /\.(bak|tmp)$/;

/**
 * Keeps what a game last saved by itself before a loaded state takes it back: battery, clock and
 * memory cards together, since they belong to one moment. Each copy is named by its date.
 */
export async function keepSaveCopy(saveFolderPath: string, now = new Date()): Promise<void> {
  const files = await listSaves(saveFolderPath);
  if (files.length === 0) return;
  const copiesFolderPath = path.join(saveFolderPath, copiesFolderName);
  const copies = await readdir(copiesFolderPath).catch(() => []);
  const digest = await createDigest(saveFolderPath, files);
  const name = `${now.toISOString().replace(/[:.]/g, "-")} ${digest}`;
  const same = copies.find((copy) => copy.endsWith(digest));
  if (same) {
    await rename(path.join(copiesFolderPath, same), path.join(copiesFolderPath, name));
    return;
  }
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
  const old = copies.sort().slice(0, -(mostCopies - 1));
  for (const copy of old) {
    await rm(path.join(copiesFolderPath, copy), { force: true, recursive: true });
  }
}

async function listSaves(folderPath: string): Promise<string[]> {
  const entries = await readdir(folderPath, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => entry.isFile() && !temporaryName.test(entry.name))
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
