import path from "node:path";
import { readEntries } from "../disk-names.ts";
import { isPathWithin, resolveLinks } from "../path-relations.ts";

/**
 * Every regular file below a folder, except within `leftOutFolderPath`. Links are not followed;
 * a folder that can't be read has no files.
 */
export async function listFilesWithin(
  folderPath: string,
  leftOutFolderPath: string,
): Promise<string[]> {
  const leftOutPath = await resolveLinks(leftOutFolderPath);
  const listFiles = async (folder: string, folderWithoutLinks: string): Promise<string[]> => {
    if (isPathWithin(folderWithoutLinks, leftOutPath)) return [];
    const entries = await readEntries(folder).catch(() => []);
    const files = entries.filter((entry) => entry.isFile() && !isResourceFork(entry.name));
    const within = await Promise.all(
      entries
        .filter((entry) => entry.isDirectory())
        .map(({ name }) => listFiles(path.join(folder, name), path.join(folderWithoutLinks, name))),
    );
    return [...files.map(({ name }) => path.join(folder, name)), ...within.flat()];
  };
  return listFiles(folderPath, await resolveLinks(folderPath));
}

/** macOS keeps "._Game.gba" beside "Game.gba" on foreign disks and in ZIP files. */
export function isResourceFork(fileName: string): boolean {
  return fileName.startsWith("._");
}
