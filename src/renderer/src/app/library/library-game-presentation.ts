/*
 * Turns a game's data into the short texts and the background that stand for it on screen. The
 * functions are pure; a missing value leads to a fallback instead of an error. The genre labels
 * are made first and then handed to the summary, while the two source texts share the same disc
 * and archive checks and so agree with each other.
 */
import { defaultGameGenreDescriptors, type LibraryGame } from "@retrovane/shared/library";
import type { PlatformDescriptor } from "@retrovane/shared/platform";

export type PlatformLabels = ReadonlyMap<string, string>;

const genreLabelById = new Map(defaultGameGenreDescriptors.map(({ id, label }) => [id, label]));
const maxInlineGenreLabels = 3;

export function createPlatformLabels(platforms: readonly PlatformDescriptor[]): PlatformLabels {
  return new Map(platforms.map(({ id, shortLabel }) => [id, shortLabel]));
}

/** Consoles that can't be played here have only their id. */
export function getPlatformLabel({ systemId }: LibraryGame, labels: PlatformLabels): string {
  return labels.get(systemId) ?? systemId.toUpperCase();
}

export function createLibraryGameGenreLabels({ genreTags, remoteMetadata }: LibraryGame): string[] {
  // Remote genres are used only when the game has no tags at all; the two lists are never mixed. A
  // tag outside the default table shows its id.
  return genreTags.length > 0
    ? genreTags.map((id) => genreLabelById.get(id) ?? id)
    : (remoteMetadata?.genres ?? []);
}

export function createGenreSummary(genreLabels: readonly string[]): string {
  if (genreLabels.length === 0) return "No genre tags";
  // Five labels leave 2 others, shown as "A, B, C +2". With three or fewer this is zero or
  // negative, and no suffix is added.
  const others = genreLabels.length - maxInlineGenreLabels;
  const shown = genreLabels.slice(0, maxInlineGenreLabels).join(", ");
  return others > 0 ? `${shown} +${others}` : shown;
}

export function getSourceKindLabel(game: LibraryGame): "Archive" | "Disc Set" | "ROM" {
  // Discs are checked before the archive, so a set of 3 discs from a packed file is a "Disc Set".
  if (countDiscs(game) > 1) return "Disc Set";
  return isFromArchive(game) ? "Archive" : "ROM";
}

export function getSourceLabel(game: LibraryGame): string {
  const discCount = countDiscs(game);
  if (discCount > 1) return `${discCount} discs`;
  return isFromArchive(game) ? "Archive" : "Managed";
}

/** Behind the cover, and in its place while there is none. */
export function getArtBackground({ accentColor }: Pick<LibraryGame, "accentColor">): string {
  // The appended 22 and 66 are alpha digits, so the accent has to be a six-digit hex colour.
  return `linear-gradient(135deg, ${accentColor}22, ${accentColor}66), linear-gradient(160deg, #08080e, #181828)`;
}

export function createLibraryGameCoverInitials({ title }: Pick<LibraryGame, "title">): string {
  // A title with blanks at its start splits into an empty first word, which would take up one of
  // the two places.
  const words = title.split(/\s+/).filter(Boolean).slice(0, 2);
  // Spreading goes by code point, so an emoji stays whole where an index would cut it in half.
  return words.map((word) => [...word][0]?.toUpperCase()).join("") || "RV";
}

export function countDiscs({ discSet }: Pick<LibraryGame, "discSet">): number {
  return discSet?.discCount ?? 1;
}

function isFromArchive({ fileName, source }: LibraryGame): boolean {
  // A "::" in the name, as in "pack.zip::game.gb", marks a game inside an archive even if its
  // source is a plain file.
  return source.kind !== "file" || fileName.includes("::");
}
