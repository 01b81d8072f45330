/*
 * Adds play metrics to a game, with a label for when it was last played.
 */
import type { LibraryGame, LibraryGamePlayMetrics } from "@retrovane/shared/library";

const dayMs = 86_400_000;

export function applyLibraryGamePlayMetrics(
  game: LibraryGame,
  playMetrics: LibraryGamePlayMetrics | undefined,
): LibraryGame {
  if (!playMetrics) return game;
  return { ...game, lastPlayedLabel: createLastPlayedLabel(playMetrics), playMetrics };
}

export function createLastPlayedLabel({ lastPlayedAt }: LibraryGamePlayMetrics): string {
  const playedAt = new Date(lastPlayedAt ?? Number.NaN);
  // Counts full 24-hour spans, not calendar days: 23 hours ago is still "today". Null and
  // unreadable times become NaN, and future times fall under "today".
  const days = Math.floor((Date.now() - playedAt.getTime()) / dayMs);
  if (Number.isNaN(days)) return "Not played on desktop yet";
  if (days <= 0) return "Played today";
  if (days === 1) return "Played yesterday";
  if (days < 7) return `Played ${days} days ago`;
  return `Played ${playedAt.toLocaleDateString()}`;
}
