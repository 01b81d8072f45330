import { realpath } from "node:fs/promises";
import path from "node:path";
import { fromDiskPath, toDiskPath } from "@retrovane/node-kit/disk-names";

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
    return fromDiskPath(await realpath(toDiskPath(absolutePath), "buffer"));
  } catch {
    if (parentPath === absolutePath) return absolutePath;
    return path.join(await resolveLinks(parentPath), path.basename(absolutePath));
  }
}
