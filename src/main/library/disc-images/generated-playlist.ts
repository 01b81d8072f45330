import { normalizeArchiveEntryPath } from "@retrovane/node-kit/archive/archive-entry-paths";

/** Written for a multi-disc game whose archive brings no playlist. */
export function createManagedMultiDiscM3uContent(descriptorEntryPaths: readonly string[]): string {
  return `${descriptorEntryPaths.map(normalizeArchiveEntryPath).join("\n")}\n`;
}
