import { longestTag, maxTags, type NotesFormat } from "@retrovane/shared/emulation";
import { fitFileName, sanitizeFileName } from "../managed/path-segments.ts";

// What the user writes about clips and saved states, brought into bounds.

const maxExportFileNameLength = 96;

export function collapseWhitespace(text: string): string {
  return text.trim().replace(/\s+/g, " ");
}

export function trimToLength(text: string | null | undefined, maxLength: number): string {
  return (text ?? "").trim().slice(0, maxLength);
}

/** Null when nothing is left, so that the caller keeps or makes a title. */
export function normalizeTitle(title: string | null | undefined, maxLength: number): string | null {
  return collapseWhitespace(title ?? "").slice(0, maxLength) || null;
}

export function normalizeTags(tags: readonly string[] | null | undefined): string[] {
  const cleaned = (tags ?? []).map((tag) => collapseWhitespace(tag).slice(0, longestTag));
  return [...new Set(cleaned.filter(Boolean))].slice(0, maxTags);
}

export const defaultSaveStateLibraryNotesFormat: NotesFormat = "plainText";

export function normalizeSaveStateLibraryNotesFormat(
  format: string | null | undefined,
): NotesFormat {
  return format === "markdown" ? format : defaultSaveStateLibraryNotesFormat;
}

/** A long title is cut, never the suffix. */
export function sanitizeExportFileName(title: string, fallback: string, suffix = ""): string {
  const name = sanitizeFileName(title.trim(), "");
  return fitFileName(name, maxExportFileNameLength, suffix).trim() || fallback;
}
