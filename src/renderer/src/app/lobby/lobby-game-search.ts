/*
 * Ranks library games against a typed query for the lobby's game picker. Query and game texts go
 * through the same normalising, then a fixed score says how closely they match, and the best few
 * are kept.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import { getPlatformLabel, type PlatformLabels } from "../library/library-game-presentation.ts";

const mostResults = 8;

/** The games that fit best, those with equal fit in the library's order. */
export function findLobbyGames(
  libraryGames: readonly LibraryGame[],
  platformLabels: PlatformLabels,
  query: string,
): LibraryGame[] {
  const wanted = normalise(query);
  // Without a usable query, which includes one made of punctuation alone, the first eight games
  // are offered.
  if (wanted === "") return libraryGames.slice(0, mostResults);
  return libraryGames
    .map((game) => ({
      game,
      score: scoreLobbyGame(game, getPlatformLabel(game, platformLabels), wanted),
    }))
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
    .slice(0, mostResults)
    .map(({ game }) => game);
}

function scoreLobbyGame(game: LibraryGame, platformLabel: string, wanted: string): number {
  const title = normalise(game.title);
  const fileName = normalise(game.fileName);
  // Normalising leaves single spaces between words, so no empty word arises that would match
  // everything. For "Star Orchard", "star" scores 900 and "orch star" 720, since the words may
  // stand in any order.
  const words = wanted.split(" ");
  if (title === wanted) return 1000;
  if (title.startsWith(wanted)) return 900;
  if (fileName.startsWith(wanted)) return 760;
  if (words.every((word) => title.includes(word))) return 720;
  const rest = [platformLabel, game.systemId, ...game.genreTags, game.description].join(" ");
  const text = `${title} ${fileName} ${normalise(rest)}`;
  return words.every((word) => text.includes(word)) ? 600 : 0;
}

/** Letters and digits of every script count; accents don't. */
function normalise(text: string): string {
  // Decomposing comes before the accent removal, as it splits "é" into "e" and a mark;
  // "Café-Racer!" ends as "cafe racer".
  return text
    .toLowerCase()
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, " ")
    .trim();
}
