import path from "node:path";

/**
 * Archives can't name files with a backslash, which Linux has when a foreign program unpacked them.
 * This character stands for it as on disks that are shared with Windows.
 */
const backslashStandIn = "\uf05c";

/** The normal form of a path inside a backup. Fails for one that could lead out of it. */
export function normalizeBackupArchivePath(archivePath: string): string {
  const normalized = path.posix.normalize(archivePath);
  const isUnsafe =
    archivePath === "" ||
    /[\\\0]/.test(archivePath) ||
    path.isAbsolute(archivePath) ||
    [".", ".."].includes(normalized) ||
    normalized.startsWith("../");
  if (isUnsafe) throw new Error(`Unsafe backup archive path: ${archivePath}`);
  return normalized;
}

export function toBackupArchivePath(...parts: string[]): string {
  return parts
    .map((part) => part.replaceAll(path.sep, "/").replaceAll("\\", backslashStandIn))
    .join("/")
    .replace(/\/+/g, "/");
}

/** Where an extracted file lies. */
export function resolveExtractedPath(directoryPath: string, archivePath: string): string {
  return resolveWithin(directoryPath, archivePath, "Unsafe extracted backup path: ");
}

export function resolveWithin(directoryPath: string, archivePath: string, refusal: string): string {
  const filePath = path.resolve(directoryPath, archivePath);
  const relativePath = path.relative(directoryPath, filePath);
  if (relativePath === "" || relativePath.startsWith("..") || path.isAbsolute(relativePath)) {
    throw new Error(refusal + archivePath);
  }
  return filePath;
}

/** The part of the path below the folder that a game has in one of the archive's root folders. */
export function resolveRelativeGameContentPath(
  archivePath: string,
  archiveRoot: string,
  backupGameId: string,
): string {
  const prefix = `${archiveRoot}/${backupGameId}/`;
  const relativePath = archivePath.slice(prefix.length);
  // The manifest's path may still have "a/../.." in it.
  const isBelow =
    archivePath.startsWith(prefix) &&
    relativePath !== "" &&
    !relativePath.split("/").includes("..");
  if (!isBelow) throw new Error(`Unexpected backup file path: ${archivePath}`);
  return path.sep === "/"
    ? relativePath.replaceAll(backslashStandIn, "\\")
    : relativePath.replaceAll("/", path.sep);
}
