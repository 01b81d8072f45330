/*
 * Turns a screenshot entry into the words for its strip. Game and platform are looked up first,
 * and each word has a fallback or is left out, so an entry whose game is gone still gets a strip.
 */
import type { ScreenshotLibraryEntry } from "@retrovane/shared/emulation";
import { defaultGameGenreDescriptors, type LibraryGame } from "@retrovane/shared/library";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { type GamesById, getLibraryGameTitle } from "../media-entries.ts";

/** What stands on the strip below a thumbnail. */
export interface ScreenshotCreatorMetadata {
  badgeLabel: string;
  capturedAtLabel: string;
  /** Console, genre and core, as far as they are known. */
  detailLabels: string[];
  title: string;
}

const badgeLabel = "Screenshot";

export function createScreenshotCreatorMetadata(
  { capturedAt, gameId }: ScreenshotLibraryEntry,
  gamesById: GamesById,
): ScreenshotCreatorMetadata {
  const game = gamesById.get(gameId);
  const platform = defaultPlatformDescriptors.find(({ id }) => id === game?.systemId);
  // A platform without a descriptor shows its id in capitals. Without a game all three are
  // undefined, and undefined or blank labels are dropped below.
  const details = [
    platform?.shortLabel ?? game?.systemId.toUpperCase(),
    game && resolveGenreLabel(game),
    platform?.defaultCoreId,
  ];
  return {
    badgeLabel,
    capturedAtLabel: formatCreatorDate(capturedAt),
    detailLabels: details.flatMap((label) => (label?.trim() ? label : [])),
    title: getLibraryGameTitle(gameId, gamesById),
  };
}

function resolveGenreLabel({ genreTags, remoteMetadata }: LibraryGame): string | undefined {
  const [genreId] = genreTags;
  // Downloaded genres count only when the game has no tag of its own.
  if (genreId === undefined) return remoteMetadata?.genres[0];
  return defaultGameGenreDescriptors.find(({ id }) => id === genreId)?.label ?? genreId;
}

function formatCreatorDate(time: string): string {
  const date = new Date(time);
  // An unreadable time shows the word "Screenshot" instead of "Invalid Date".
  if (Number.isNaN(date.getTime())) return badgeLabel;
  return date.toLocaleDateString("en-US", { day: "2-digit", month: "short", year: "numeric" });
}
