import { realpath } from "node:fs/promises";
import path from "node:path";

/** True for the folder itself as well. */
export function isPathWithin(filePath: string, folderPath: string): boolean {
  const relativePath = path.relative(folderPath, filePath);
  return (
    relativePath !== ".." &&
    !relativePath.startsWith(`..${path.sep}`) &&
    !path.isAbsolute(relativePath)
  );
}

/** The path without links, also when its last parts don't exist yet. */
export async function resolveLinks(filePath: string): Promise<string> {
  const absolutePath = path.resolve(filePath);
  const parentPath = path.dirname(absolutePath);
  try {
    return await realpath(absolutePath);
  } catch {
    if (parentPath === absolutePath) return absolutePath;
    return path.join(await resolveLinks(parentPath), path.basename(absolutePath));
  }
}
