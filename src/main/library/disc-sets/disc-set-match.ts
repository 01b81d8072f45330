import type { LibraryGame } from "@retrovane/shared/library";
import { formatLibraryGameTitle } from "../rom-metadata/game-title.ts";
import type { LibraryGameDiscSetEntry } from "./disc-set-record.ts";
import {
  createFormerDiscSetGroupKey,
  type ParsedDiscSetTitle,
  parseDiscSetTitleFromPathLike,
} from "./disc-set-title.ts";

export interface LibraryGameDiscSetMatch extends ParsedDiscSetTitle {
  autoGroupKey: string;
}

export type NamedGame = Pick<LibraryGame, "fileName" | "id" | "systemId" | "title">;

/** What the game's title, else its file name, says about its place in a set. */
export function resolveLibraryGameDiscSetMatch(
  game: NamedGame,
): LibraryGameDiscSetMatch | undefined {
  return listDiscSetMatches(game)[0];
}

/** The first counts. Of the others, one may have counted before the game got a better title. */
export function listDiscSetMatches(game: NamedGame): LibraryGameDiscSetMatch[] {
  const matches = knownMatches.get(game) ?? readDiscSetMatches(game);
  knownMatches.set(game, matches);
  return matches;
}

/** A look at thousands of discs asks for them again and again. */
const knownMatches = new WeakMap<NamedGame, LibraryGameDiscSetMatch[]>();

function readDiscSetMatches({ fileName, systemId, title }: NamedGame): LibraryGameDiscSetMatch[] {
  const entryName = fileName.split("::").at(-1)?.trim() ?? "";
  const byFileName = parseDiscSetTitleFromPathLike(entryName);
  const parsed = [
    parseDiscSetTitleFromPathLike(title),
    byFileName,
    byFileName && parseDiscSetTitleFromPathLike(formatLibraryGameTitle(entryName)),
  ];
  return parsed
    .filter((match) => match !== undefined)
    .map((match) => ({ ...match, autoGroupKey: `${systemId}:${match.groupKey}` }));
}

export function isOfGroup(game: NamedGame, { autoGroupKey }: LibraryGameDiscSetEntry): boolean {
  return listDiscSetMatches(game).some((match) => match.autoGroupKey === autoGroupKey);
}

/** By their names. */
export function isDiscOfSameGame(a: NamedGame, b: NamedGame): boolean {
  const keys = listDiscSetMatches(a).map(({ autoGroupKey }) => autoGroupKey);
  return listDiscSetMatches(b).some(({ autoGroupKey }) => keys.includes(autoGroupKey));
}

/** Under which an earlier version would have stored the set. */
export function createFormerAutoGroupKey(
  { systemId }: NamedGame,
  { displayTitle }: LibraryGameDiscSetMatch,
): string {
  return `${systemId}:${createFormerDiscSetGroupKey(displayTitle)}`;
}

/** By the number that each disc's name tells; discs without one come last. */
export function sortDiscIdsByDetectedDiscNumber(
  ids: readonly string[],
  gameById: ReadonlyMap<string, NamedGame>,
): string[] {
  const numbers = new Map(
    ids.map((id) => {
      const game = gameById.get(id);
      const match = game && resolveLibraryGameDiscSetMatch(game);
      return [id, match?.discNumber ?? Number.MAX_SAFE_INTEGER];
    }),
  );
  return [...ids].sort((a, b) => Number(numbers.get(a)) - Number(numbers.get(b)));
}
