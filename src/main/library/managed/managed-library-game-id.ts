import { createHash } from "node:crypto";

const sha1Pattern = /^[0-9a-f]{40}$/i;

/** A content hash is the id itself; any other key is hashed. */
export function createManagedLibraryGameId(sourceKey: string): string {
  return sha1Pattern.test(sourceKey)
    ? sourceKey.toLowerCase()
    : createHash("sha1").update(sourceKey).digest("hex");
}

export function isManagedLibraryGameId(folderName: string): boolean {
  return sha1Pattern.test(folderName);
}
