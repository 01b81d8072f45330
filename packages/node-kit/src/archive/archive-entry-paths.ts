import path from "node:path";

/** Forward slashes, no empty and no "." segments; ".." stays. */
export function normalizeArchiveEntryPath(entryPath: string): string {
  return toSlashes(entryPath)
    .split("/")
    .filter((segment) => segment !== "" && segment !== ".")
    .join("/");
}

/** Two paths name the same entry when their keys are equal. */
export function createArchiveEntryLookupKey(entryPath: string): string {
  return normalizeArchiveEntryPath(entryPath).toLowerCase();
}

export function isArchiveAbsolutePath(entryPath: string): boolean {
  return /^(?:[a-z]:)?\//i.test(toSlashes(entryPath));
}

export function isSafeRelativeArchivePath(entryPath: string): boolean {
  const normalized = normalizeArchiveEntryPath(entryPath);
  return (
    normalized !== "" &&
    !isArchiveAbsolutePath(normalized) &&
    !normalized.includes("\0") &&
    !normalized.split("/").includes("..")
  );
}

/** The entry that a cue, gdi or m3u entry means by a path written inside it. */
export function resolveArchiveReferenceEntryPath(
  ownerEntryPath: string,
  referencePath: string,
): string | undefined {
  const reference = toSlashes(referencePath.trim());
  if (reference === "") return undefined;
  const ownerFolder = path.posix.dirname(normalizeArchiveEntryPath(ownerEntryPath));
  const candidate = isArchiveAbsolutePath(reference)
    ? path.posix.basename(reference)
    : path.posix.join(ownerFolder, reference);
  return isSafeRelativeArchivePath(candidate) ? normalizeArchiveEntryPath(candidate) : undefined;
}

function toSlashes(entryPath: string): string {
  return entryPath.replaceAll("\\", "/");
}
