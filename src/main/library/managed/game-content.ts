import { createHash } from "node:crypto";
import { isDiscDescriptorFilePath } from "../disc-images/descriptor-references.ts";

/** Beside a sheet that was rewritten for the library lies its author's text. */
export const originalSheetSuffix = ".original";

/** The files that are played, without the sheets that only describe them. */
export function selectGameContent<File extends { relativePath: string }>(
  files: readonly File[],
): File[] {
  const content = files.filter(({ relativePath }) => !isSheet(relativePath));
  return content.length > 0 ? content : [...files];
}

/**
 * What makes games the same: equal keys mean equal content, whatever its files are called, whatever
 * describes them and wherever they come from. The key of a single file is its SHA-1.
 */
export function createContentKey(hashes: Iterable<string>): string {
  const distinct = [...new Set(hashes)].sort();
  return distinct.length === 1
    ? String(distinct[0])
    : createHash("sha1").update(distinct.join("\n")).digest("hex");
}

export function isSheet(relativePath: string): boolean {
  return isDiscDescriptorFilePath(relativePath) || relativePath.endsWith(originalSheetSuffix);
}
