import type { LibraryGame } from "@retrovane/shared/library";
import { supportsLibraryDiscSets } from "@retrovane/shared/platform";
import {
  createFormerDiscSetGroupKey,
  hasOnlyLatinLetters,
  type ParsedDiscSetTitle,
  parseDiscSetTitleFromPathLike,
} from "../disc-images/disc-set-title.ts";
import { formatLibraryGameTitle } from "../rom-metadata/game-title.ts";
import type {
  LibraryGameDiscSetEntry as DiscSet,
  DesktopLibraryGameDiscSetRecord as DiscSetRecord,
} from "./disc-set-record.ts";

export interface LibraryGameDiscSetMatch extends ParsedDiscSetTitle {
  autoGroupKey: string;
  /** Under which an earlier version would have stored the set. */
  formerAutoGroupKey: string;
}

type GameById = ReadonlyMap<string, LibraryGame>;

/** Games with equal keys hold the same disc. */
export type GetDiscKey = (gameId: string) => string;

/** What the game's title, else its file name, says about its place in a set. */
export function resolveLibraryGameDiscSetMatch(
  game: LibraryGame,
): LibraryGameDiscSetMatch | undefined {
  return listDiscSetMatches(game)[0];
}

/**
 * Adds each single disc to the set that its name tells, or to a new one as soon as there are two.
 * Gives the same record back when there is nothing to add.
 */
export function addDetectedDiscSets(
  stored: DiscSetRecord,
  games: readonly LibraryGame[],
  getDiscKey: GetDiscKey = (gameId) => gameId,
): DiscSetRecord {
  const gameById = new Map(games.map((game) => [game.id, game]));
  const sound = withCurrentGroupKeys(stored, gameById);
  const record = sound.detachedLibraryGameIds
    ? sound
    : withDetachedDiscs(sound, listSingleDiscs(sound, games, getDiscKey));
  const discSets = Object.values(record.discSetsById).map((discSet) =>
    withPlayedParent(discSet, gameById),
  );
  const storedCount = discSets.length;
  for (const disc of listSingleDiscs(record, games, getDiscKey)) {
    if (isSuppressed(record, disc)) continue;
    const place = discSets.findIndex(
      (discSet) => isOfGroup(disc, discSet) && !hasNumberOf(disc, listDiscs(discSet, gameById)),
    );
    const discSet = discSets[place];
    if (discSet) discSets[place] = addDisc(discSet, disc, gameById);
    else discSets.push(createDetectedDiscSet(disc));
  }
  const newDiscSets = discSets
    .splice(storedCount)
    .filter((discSet) => discSet.discLibraryGameIds.length > 1)
    .map((discSet) => withParent(discSet, findLastPlayed(listDiscs(discSet, gameById))));
  return withDiscSets(record, [...discSets, ...newDiscSets]);
}

/** By the number that each disc's name tells; discs without one come last. */
export function sortDiscIdsByDetectedDiscNumber(
  ids: readonly string[],
  gameById: GameById,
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

/** The first counts. Of the others, one may have counted before the game got a better title. */
function listDiscSetMatches(game: LibraryGame): LibraryGameDiscSetMatch[] {
  const matches = knownMatches.get(game) ?? readDiscSetMatches(game);
  knownMatches.set(game, matches);
  return matches;
}

/** A look at thousands of discs asks for them again and again. */
const knownMatches = new WeakMap<LibraryGame, LibraryGameDiscSetMatch[]>();

function readDiscSetMatches({ fileName, systemId, title }: LibraryGame): LibraryGameDiscSetMatch[] {
  const entryName = fileName.split("::").at(-1)?.trim() ?? "";
  const byFileName = parseDiscSetTitleFromPathLike(entryName);
  const parsed = [
    parseDiscSetTitleFromPathLike(title),
    byFileName,
    byFileName && parseDiscSetTitleFromPathLike(formatLibraryGameTitle(entryName)),
  ];
  return parsed
    .filter((match) => match !== undefined)
    .map((match) => ({
      ...match,
      autoGroupKey: `${systemId}:${match.groupKey}`,
      formerAutoGroupKey: `${systemId}:${createFormerDiscSetGroupKey(match.displayTitle)}`,
    }));
}

/**
 * Takes apart what an earlier version put together for want of Latin letters in the titles, and
 * keeps the other sets under the keys by which their discs are found today.
 */
function withCurrentGroupKeys(record: DiscSetRecord, gameById: GameById): DiscSetRecord {
  const stored = Object.values(record.discSetsById);
  const current = stored.flatMap((discSet) => {
    const matches = listDiscs(discSet, gameById).flatMap(
      (game) => resolveLibraryGameDiscSetMatch(game) ?? [],
    );
    // Discs with other names were attached by the user.
    const detected = matches.filter((match) => match.formerAutoGroupKey === discSet.autoGroupKey);
    const [autoGroupKey = discSet.autoGroupKey, ...others] = new Set(
      detected.map((match) => match.autoGroupKey),
    );
    if (others.length > 0) return [];
    return autoGroupKey === discSet.autoGroupKey ? discSet : { ...discSet, autoGroupKey };
  });
  return withDiscSets(record, current);
}

/** The same record if they are the same. */
function withDiscSets(record: DiscSetRecord, discSets: readonly DiscSet[]): DiscSetRecord {
  const stored = Object.values(record.discSetsById);
  const isSame =
    stored.length === discSets.length && stored.every((each, index) => each === discSets[index]);
  if (isSame) return record;
  return { ...record, discSetsById: Object.fromEntries(discSets.map((each) => [each.id, each])) };
}

/** Earlier versions left discs out of their set only if the user had detached them, or by mistake. */
function withDetachedDiscs(
  record: DiscSetRecord,
  singleDiscs: readonly LibraryGame[],
): DiscSetRecord {
  const discSets = Object.values(record.discSetsById);
  const detached = singleDiscs.filter((disc) =>
    discSets.some((discSet) => isOfGroup(disc, discSet)),
  );
  return { ...record, detachedLibraryGameIds: detached.map((disc) => disc.id) };
}

function listSingleDiscs(
  record: DiscSetRecord,
  games: readonly LibraryGame[],
  getDiscKey: GetDiscKey,
): LibraryGame[] {
  const discSets = Object.values(record.discSetsById);
  const assigned = new Set(
    [
      ...discSets.flatMap((discSet) => discSet.discLibraryGameIds),
      ...(record.detachedLibraryGameIds ?? []),
    ].map(getDiscKey),
  );
  return games.filter((game) => {
    const discKey = getDiscKey(game.id);
    if (assigned.has(discKey) || !supportsLibraryDiscSets(game.systemId)) return false;
    if (!resolveLibraryGameDiscSetMatch(game)?.groupKey) return false;
    assigned.add(discKey);
    return true;
  });
}

function isSuppressed({ suppressedAutoGroupKeys }: DiscSetRecord, disc: LibraryGame): boolean {
  return listDiscSetMatches(disc).some(
    ({ autoGroupKey, displayTitle, formerAutoGroupKey }) =>
      suppressedAutoGroupKeys.includes(autoGroupKey) ||
      // Titles in other scripts were all the same to earlier versions.
      (hasOnlyLatinLetters(displayTitle) && suppressedAutoGroupKeys.includes(formerAutoGroupKey)),
  );
}

function isOfGroup(disc: LibraryGame, { autoGroupKey }: DiscSet): boolean {
  return listDiscSetMatches(disc).some((match) => match.autoGroupKey === autoGroupKey);
}

function hasNumberOf(disc: LibraryGame, discs: readonly LibraryGame[]): boolean {
  const discNumber = resolveLibraryGameDiscSetMatch(disc)?.discNumber;
  return discs.some((each) => resolveLibraryGameDiscSetMatch(each)?.discNumber === discNumber);
}

function listDiscs({ discLibraryGameIds }: DiscSet, gameById: GameById): LibraryGame[] {
  return discLibraryGameIds.flatMap((id) => gameById.get(id) ?? []);
}

function addDisc(discSet: DiscSet, disc: LibraryGame, gameById: GameById): DiscSet {
  const discIds = sortDiscIdsByDetectedDiscNumber(
    [...discSet.discLibraryGameIds, disc.id],
    gameById,
  );
  const grown = { ...discSet, discLibraryGameIds: discIds };
  return isPlayed(grown, gameById)
    ? grown
    : withParent(
        grown,
        findLastPlayed(listDiscs(grown, gameById).filter((each) => isOfGroup(each, grown))),
      );
}

/** A game that was played must not hide behind a disc that wasn't: its saves would seem to be gone. */
function withPlayedParent(discSet: DiscSet, gameById: GameById): DiscSet {
  if (isPlayed(discSet, gameById)) return discSet;
  const played = listDiscs(discSet, gameById).filter(
    (disc) => disc.playMetrics.lastPlayedAt && isOfGroup(disc, discSet),
  );
  return played.length > 0 ? withParent(discSet, findLastPlayed(played)) : discSet;
}

function withParent(discSet: DiscSet, { id }: LibraryGame): DiscSet {
  const { bootDiscLibraryGameId, parentLibraryGameId } = discSet;
  const isBootDiscChosen = bootDiscLibraryGameId !== parentLibraryGameId;
  return {
    ...discSet,
    bootDiscLibraryGameId: isBootDiscChosen ? bootDiscLibraryGameId : id,
    id,
    parentLibraryGameId: id,
  };
}

/** Also true for a set that isn't shown, since its parent is missing. */
function isPlayed({ parentLibraryGameId }: DiscSet, gameById: GameById): boolean {
  return gameById.get(parentLibraryGameId)?.playMetrics.lastPlayedAt !== null;
}

/** The beginning of a set, which needs a second disc. */
function createDetectedDiscSet(disc: LibraryGame): DiscSet {
  const { autoGroupKey = null, displayTitle = disc.title } =
    resolveLibraryGameDiscSetMatch(disc) ?? {};
  return {
    autoGroupKey,
    bootDiscLibraryGameId: disc.id,
    discLibraryGameIds: [disc.id],
    id: disc.id,
    parentLibraryGameId: disc.id,
    systemId: disc.systemId,
    title: displayTitle,
  };
}

/** The first one if none was played. */
function findLastPlayed(discs: readonly LibraryGame[]): LibraryGame {
  const getTime = (disc: LibraryGame) => disc.playMetrics.lastPlayedAt ?? "";
  return discs.reduce((last, disc) => (getTime(disc) > getTime(last) ? disc : last));
}
