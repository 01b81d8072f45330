/*
 * Describes a ROM's file for display. A "::" in the name or a source kind other than "file" makes
 * it an archive, so "set.zip::moss.gb" shows as "moss.gb".
 */
import type { LibraryGame } from "@retrovane/shared/library";

export interface RomFileDisplayDescriptor {
  fileName: string;
  sourceKind: "archive" | "file";
  sourceLabel: "Archive" | "File";
}

export function createRomFileDisplayDescriptor({
  fileName,
  source,
}: Pick<LibraryGame, "fileName" | "source">): RomFileDisplayDescriptor {
  const parts = fileName.split("::");
  if (source.kind === "file" && parts.length === 1) {
    return { fileName, sourceKind: "file", sourceLabel: "File" };
  }
  const entryName = parts.at(-1)?.trim();
  return { fileName: entryName || fileName, sourceKind: "archive", sourceLabel: "Archive" };
}
