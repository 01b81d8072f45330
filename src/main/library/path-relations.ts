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

/** The path without links; as it is when there is nothing yet. */
export function resolveLinks(filePath: string): Promise<string> {
  return realpath(filePath).catch(() => path.resolve(filePath));
}
