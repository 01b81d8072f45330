import { letOthersRun } from "@retrovane/node-kit/slices";
import type { LibraryGame } from "@retrovane/shared/library";
import { supportsLibraryDiscSets } from "@retrovane/shared/platform";
import { groupBy } from "../group-by.ts";
import { type SavedDisc, withLeader } from "./disc-set-leader.ts";
import {
  createFormerAutoGroupKey,
  isDiscOfSameGame,
  listDiscSetMatches,
  type NamedGame,
  resolveLibraryGameDiscSetMatch,
  sortDiscIdsByDetectedDiscNumber,
} from "./disc-set-match.ts";
import type {
  LibraryGameDiscSetEntry as DiscSet,
  DesktopLibraryGameDiscSetRecord as DiscSetRecord,
} from "./disc-set-record.ts";
import { hasOnlyLatinLetters } from "./disc-set-title.ts";

type GameById = ReadonlyMap<string, LibraryGame>;

/** Games with equal keys hold the same disc. */
export type GetDiscKey = (gameId: string) => string;

export interface DiscSetSurroundings {
  getDiscKey?: GetDiscKey;
  /** Its discs wait until it ends: how long it was played tells which of them leads. */
  runningGameId?: string;
  savedDiscs: ReadonlyMap<string, SavedDisc>;
}

/**
 * Adds each single disc to the set that its name tells, or to a new one as soon as there are two, and
 * lets the right disc lead each set. Gives the same record back when nothing changes.
 */
export async function updateDiscSets(
  record: DiscSetRecord,
  games: readonly LibraryGame[],
  { getDiscKey, runningGameId, savedDiscs }: DiscSetSurroundings,
): Promise<DiscSetRecord> {
  const gameById = new Map(games.map((game) => [game.id, game]));
  const stored = Object.values(record.discSetsById);
  const discSetsByKey = groupBy(stored, ({ autoGroupKey }) => autoGroupKey);
  const runningGame = gameById.get(runningGameId ?? "");
  for await (const disc of listSingleDiscs(record, games, getDiscKey)) {
    if (isSuppressed(record, disc)) continue;
    if (runningGame && isDiscOfSameGame(disc, runningGame)) continue;
    const discSet =
      listDiscSetMatches(disc)
        .flatMap(({ autoGroupKey }) => discSetsByKey.get(autoGroupKey) ?? [])
        .find((each) => !hasNumberOf(disc, listDiscs(each, gameById))) ?? beginDiscSet(disc);
    const group = discSetsByKey.get(discSet.autoGroupKey) ?? [];
    const place = group.includes(discSet) ? group.indexOf(discSet) : group.length;
    group[place] = withDisc(discSet, disc, gameById);
    discSetsByKey.set(discSet.autoGroupKey, group);
  }
  const isStored = (discSet: DiscSet) => record.discSetsById[discSet.id] === discSet;
  const formedSets = [...discSetsByKey.values()]
    .flat()
    .filter((discSet) => isStored(discSet) || discSet.discLibraryGameIds.length > 1);
  const discSets = formedSets.map((discSet) => {
    if (discSet.id === runningGameId) return discSet;
    const discs = listDiscs(discSet, gameById);
    return withLeader(discSet, record.discSetsById[discSet.id], discs, savedDiscs);
  });
  if (discSets.length === stored.length && discSets.every(isStored)) return record;
  return { ...record, discSetsById: Object.fromEntries(discSets.map((each) => [each.id, each])) };
}

/** One game for each disc that lies in no set, though it could. Thousands of names take a while. */
export async function* listSingleDiscs<Game extends NamedGame>(
  { detachedLibraryGameIds = [], discSetsById }: DiscSetRecord,
  games: readonly Game[],
  getDiscKey: GetDiscKey = (gameId) => gameId,
): AsyncGenerator<Game> {
  const discIds = Object.values(discSetsById).flatMap((discSet) => discSet.discLibraryGameIds);
  const assigned = new Set([...discIds, ...detachedLibraryGameIds].map(getDiscKey));
  for (const game of games) {
    await letOthersRun();
    const discKey = getDiscKey(game.id);
    if (assigned.has(discKey) || !supportsLibraryDiscSets(game.systemId)) continue;
    if (!resolveLibraryGameDiscSetMatch(game)?.groupKey) continue;
    assigned.add(discKey);
    yield game;
  }
}

function isSuppressed({ suppressedAutoGroupKeys }: DiscSetRecord, disc: LibraryGame): boolean {
  return listDiscSetMatches(disc).some(
    (match) =>
      suppressedAutoGroupKeys.includes(match.autoGroupKey) ||
      // Titles in other scripts were all the same to earlier versions.
      (suppressedAutoGroupKeys.includes(createFormerAutoGroupKey(disc, match)) &&
        hasOnlyLatinLetters(match.displayTitle)),
  );
}

function listDiscs({ discLibraryGameIds }: DiscSet, gameById: GameById): LibraryGame[] {
  return discLibraryGameIds.flatMap((id) => gameById.get(id) ?? []);
}

function hasNumberOf(disc: LibraryGame, discs: readonly LibraryGame[]): boolean {
  const discNumber = resolveLibraryGameDiscSetMatch(disc)?.discNumber;
  return discs.some((each) => resolveLibraryGameDiscSetMatch(each)?.discNumber === discNumber);
}

/** Without a disc as yet. */
function beginDiscSet(disc: LibraryGame): DiscSet {
  const { autoGroupKey = null, displayTitle = disc.title } =
    resolveLibraryGameDiscSetMatch(disc) ?? {};
  return {
    autoGroupKey,
    bootDiscLibraryGameId: disc.id,
    discLibraryGameIds: [],
    id: disc.id,
    parentLibraryGameId: disc.id,
    systemId: disc.systemId,
    title: displayTitle,
  };
}

function withDisc(discSet: DiscSet, { id }: LibraryGame, gameById: GameById): DiscSet {
  const discIds = [...discSet.discLibraryGameIds, id];
  return {
    ...discSet,
    discLibraryGameIds: sortDiscIdsByDetectedDiscNumber(discIds, gameById),
  };
}
