import type { LibraryGame } from "@retrovane/shared/library";
import { supportsLibraryDiscSets } from "@retrovane/shared/platform";
import {
  createFormerDiscSetGroupKey,
  type ParsedDiscSetTitle,
  parseDiscSetTitleFromPathLike,
} from "../disc-images/disc-set-title.ts";
import type {
  DesktopLibraryGameDiscSetRecord,
  LibraryGameDiscSetEntry,
} from "./disc-set-record.ts";

export interface LibraryGameDiscSetMatch extends ParsedDiscSetTitle {
  autoGroupKey: string;
  /** Under which an earlier version would have stored the set. */
  formerAutoGroupKey: string;
}

/** What the game's title, else its file name, says about its place in a set. */
export function resolveLibraryGameDiscSetMatch(
  game: LibraryGame,
): LibraryGameDiscSetMatch | undefined {
  const entryName = game.fileName.split("::").at(-1)?.trim() ?? "";
  const parsed =
    parseDiscSetTitleFromPathLike(game.title) ?? parseDiscSetTitleFromPathLike(entryName);
  if (!parsed) return undefined;
  const formerGroupKey = createFormerDiscSetGroupKey(parsed.displayTitle);
  return {
    ...parsed,
    autoGroupKey: `${game.systemId}:${parsed.groupKey}`,
    formerAutoGroupKey: `${game.systemId}:${formerGroupKey}`,
  };
}

/** Games with equal keys hold the same disc. */
export type GetDiscKey = (gameId: string) => string;

/** Adds a set for every group of discs that belongs to none; else gives the same record back. */
export function addDetectedDiscSets(
  stored: DesktopLibraryGameDiscSetRecord,
  games: readonly LibraryGame[],
  getDiscKey: GetDiscKey = (gameId) => gameId,
): DesktopLibraryGameDiscSetRecord {
  const record = withoutMixedDiscSets(stored, games);
  const detected = [...groupUnassignedDiscs(record, games, getDiscKey).values()]
    .filter((discs) => discs.length > 1)
    .map(createDetectedDiscSet);
  if (detected.length === 0) return record;
  return {
    ...record,
    discSetsById: {
      ...record.discSetsById,
      ...Object.fromEntries(detected.map((discSet) => [discSet.id, discSet])),
    },
  };
}

/** By the number that each disc's name tells; discs without one come last. */
export function sortDiscIdsByDetectedDiscNumber(
  ids: readonly string[],
  gameById: ReadonlyMap<string, LibraryGame>,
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

/** Takes apart what an earlier version put together for want of Latin letters in the titles. */
function withoutMixedDiscSets(
  record: DesktopLibraryGameDiscSetRecord,
  games: readonly LibraryGame[],
): DesktopLibraryGameDiscSetRecord {
  const gameById = new Map(games.map((game) => [game.id, game]));
  const isMixed = ({ autoGroupKey, discLibraryGameIds }: LibraryGameDiscSetEntry) => {
    const discs = discLibraryGameIds.flatMap((id) => gameById.get(id) ?? []);
    const matches = discs.flatMap((game) => resolveLibraryGameDiscSetMatch(game) ?? []);
    // Discs with other names were attached by the user.
    const detected = matches.filter((match) => match.formerAutoGroupKey === autoGroupKey);
    return new Set(detected.map((match) => match.autoGroupKey)).size > 1;
  };
  const sound = Object.entries(record.discSetsById).filter(([, discSet]) => !isMixed(discSet));
  return sound.length === Object.keys(record.discSetsById).length
    ? record
    : { ...record, discSetsById: Object.fromEntries(sound) };
}

interface DetectedDisc {
  game: LibraryGame;
  match: LibraryGameDiscSetMatch;
}

function groupUnassignedDiscs(
  record: DesktopLibraryGameDiscSetRecord,
  games: readonly LibraryGame[],
  getDiscKey: GetDiscKey,
): Map<string, DetectedDisc[]> {
  const assigned = new Set(
    Object.values(record.discSetsById).flatMap((discSet) =>
      discSet.discLibraryGameIds.map(getDiscKey),
    ),
  );
  const suppressed = new Set(record.suppressedAutoGroupKeys);
  const groups = new Map<string, DetectedDisc[]>();
  for (const game of games) {
    const discKey = getDiscKey(game.id);
    if (assigned.has(discKey) || !supportsLibraryDiscSets(game.systemId)) continue;
    const match = resolveLibraryGameDiscSetMatch(game);
    if (!match?.groupKey || suppressed.has(match.autoGroupKey)) continue;
    assigned.add(discKey);
    const discs = groups.get(match.autoGroupKey) ?? [];
    groups.set(match.autoGroupKey, [...discs, { game, match }]);
  }
  return groups;
}

function createDetectedDiscSet(discs: DetectedDisc[]): LibraryGameDiscSetEntry {
  const [first] = discs as [DetectedDisc];
  const ordered = [...discs].sort((a, b) => a.match.discNumber - b.match.discNumber);
  const [parent] = ordered as [DetectedDisc];
  return {
    autoGroupKey: first.match.autoGroupKey,
    bootDiscLibraryGameId: parent.game.id,
    discLibraryGameIds: ordered.map(({ game }) => game.id),
    id: parent.game.id,
    parentLibraryGameId: parent.game.id,
    systemId: first.game.systemId,
    title: first.match.displayTitle,
  };
}
