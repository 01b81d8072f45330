import { letOthersRun } from "@retrovane/node-kit/slices";
import { type GetDiscKey, listSingleDiscs } from "./disc-set-detection.ts";
import {
  createFormerAutoGroupKey,
  listDiscSetMatches,
  type NamedGame,
  resolveLibraryGameDiscSetMatch,
} from "./disc-set-match.ts";
import type {
  LibraryGameDiscSetEntry as DiscSet,
  DesktopLibraryGameDiscSetRecord as DiscSetRecord,
} from "./disc-set-record.ts";

/** Completes the record of an earlier version, which has no list of detached discs. */
export async function updateFormerRecord(
  record: DiscSetRecord,
  games: readonly NamedGame[],
  getDiscKey?: GetDiscKey,
): Promise<DiscSetRecord> {
  if (record.detachedLibraryGameIds) return record;
  const gameById = new Map(games.map((game) => [game.id, game]));
  const discSetsById: DiscSetRecord["discSetsById"] = {};
  for (const stored of Object.values(record.discSetsById)) {
    await letOthersRun();
    const discSet = withCurrentGroupKey(stored, gameById);
    if (discSet) discSetsById[discSet.id] = discSet;
  }
  const groupKeys = new Set(Object.values(discSetsById).map((discSet) => discSet.autoGroupKey));
  const detachedLibraryGameIds: string[] = [];
  for await (const disc of listSingleDiscs({ ...record, discSetsById }, games, getDiscKey)) {
    // The user had detached what lies beside its set, or it was left out by mistake.
    const isBesideSet = listDiscSetMatches(disc).some((match) => groupKeys.has(match.autoGroupKey));
    if (isBesideSet) detachedLibraryGameIds.push(disc.id);
  }
  return { ...record, detachedLibraryGameIds, discSetsById };
}

/** Absent for a set of several games: titles without Latin letters were all the same. */
function withCurrentGroupKey(
  discSet: DiscSet,
  gameById: ReadonlyMap<string, NamedGame>,
): DiscSet | undefined {
  const keys = discSet.discLibraryGameIds.flatMap((id) => {
    const game = gameById.get(id);
    const match = game && resolveLibraryGameDiscSetMatch(game);
    // Discs with other names were attached by the user.
    const isDetected = match && createFormerAutoGroupKey(game, match) === discSet.autoGroupKey;
    return isDetected ? match.autoGroupKey : [];
  });
  const [autoGroupKey = discSet.autoGroupKey, ...others] = new Set(keys);
  return others.length > 0 ? undefined : { ...discSet, autoGroupKey };
}
