/*
 * Defines the stored record of a kept state and brings its free-form fields, the notes, their
 * format and the tags, within the shared limits.
 */
import {
  maxSaveStateLibraryNotesLength,
  type NotesFormat,
  reservedTag,
} from "@retrovane/shared/emulation";
import {
  normalizeSaveStateLibraryNotesFormat,
  normalizeTags,
  trimToLength,
} from "../media/entry-texts.ts";

/** The record beside each kept state. */
export interface SaveStateLibraryEntryMetadata {
  coreId: string | null;
  createdAt: string;
  gameId: string;
  gameTitle?: string | null;
  id: string;
  notes: string;
  notesFormat: NotesFormat;
  sourceSlotId: string;
  tags: string[];
  title: string;
  updatedAt: string;
}

export function normalizeSaveStateLibraryEntryMetadata(
  record: SaveStateLibraryEntryMetadata,
): SaveStateLibraryEntryMetadata {
  // Tags are not touched here; they are normalized when an entry is created, edited or described.
  return {
    ...record,
    gameTitle: record.gameTitle ?? null,
    notes: normalizeSaveStateLibraryNotes(record.notes),
    notesFormat: normalizeSaveStateLibraryNotesFormat(record.notesFormat),
  };
}

export function normalizeSaveStateLibraryNotes(notes: string | null | undefined): string {
  return trimToLength(notes, maxSaveStateLibraryNotesLength);
}

export function normalizeSaveStateTags(tags: readonly string[] | null | undefined): string[] {
  // The reserved tag is dropped whatever its case or outer spaces, before the general rules apply.
  // A missing list reaches normalizeTags as undefined.
  return normalizeTags(tags?.filter((tag) => tag.trim().toLowerCase() !== reservedTag));
}
