/*
 * Works out the next disc set record from the current one and an edit, without altering the record
 * passed in. Edits by the user go through one switch, where each case checks its demands and then
 * stores, shrinks or dissolves a set; deletions and the library's own tidying take separate ways.
 * Sets are stored under their parent's id, so a change of parent also changes the key. Dissolving
 * notes the set's automatic key and detaching notes the single disc, since detection skips both.
 * Tidying notes neither, which leaves the remaining discs free to be grouped again.
 */
import type { LibraryDiscSetUpdatePayload, LibraryGame } from "@retrovane/shared/library";
import { supportsLibraryDiscSets } from "@retrovane/shared/platform";
import { sortDiscIdsByDetectedDiscNumber } from "./disc-set-match.ts";
import type {
  LibraryGameDiscSetEntry as DiscSet,
  DesktopLibraryGameDiscSetRecord as DiscSetRecord,
} from "./disc-set-record.ts";

/** Those that the library has. */
export type GameIds = Pick<ReadonlySet<string>, "has">;

/** The record after one edit of the user. Throws the refusal that the user reads. */
export function applyDiscSetUpdate(
  record: DiscSetRecord,
  payload: LibraryDiscSetUpdatePayload,
  games: readonly LibraryGame[],
): DiscSetRecord {
  const gameById = new Map(games.map((game) => [game.id, game]));
  const parent = gameById.get(payload.parentLibraryGameId);
  refuseUnless(parent, "The selected game is no longer in the library.");
  refuseUnless(
    supportsLibraryDiscSets(parent.systemId),
    "This system does not support multi-disc library groups.",
  );

  // A game without a stored set counts as a set of one, itself, so attaching to a single game and
  // attaching to a set are the same step. Its automatic key is null then, and dissolving it
  // suppresses nothing.
  const stored = record.discSetsById[parent.id];
  const current: DiscSet = {
    autoGroupKey: stored?.autoGroupKey ?? null,
    bootDiscLibraryGameId: stored?.bootDiscLibraryGameId ?? parent.id,
    discLibraryGameIds: stored?.discLibraryGameIds ?? [parent.id],
    id: parent.id,
    parentLibraryGameId: parent.id,
    systemId: parent.systemId,
    title: parent.title,
  };
  const discIds = current.discLibraryGameIds;

  switch (payload.action) {
    case "attach": {
      const child = gameById.get(payload.childLibraryGameId);
      refuseUnless(child, "The selected disc is no longer visible in the library.");
      // Discs are matched and sorted within one system, and the set keeps only the parent's
      // `systemId`.
      refuseUnless(
        child.systemId === parent.systemId,
        "Only games from the same system can share a disc set.",
      );
      refuseUnless(
        !isDiscOfAnotherSet(record, child.id, parent.id, gameById),
        "That game is already part of a disc set.",
      );
      // A disc that is already in this very set passes the check above, and the Set keeps it from
      // appearing twice: [a, b] with b attached again stays [a, b]. Sorting by disc number then
      // replaces the order that the set had, an order chosen by hand included.
      const attached = [...new Set([...discIds, child.id])];
      // A disc that was detached before and is now attached by hand must leave the detached list,
      // or the record would say both.
      return storeDiscSet(withoutDetached(record, [child.id]), {
        ...current,
        discLibraryGameIds: sortDiscIdsByDetectedDiscNumber(attached, gameById),
      });
    }
    case "detach":
      refuseUnless(
        discIds.includes(payload.childLibraryGameId),
        "That disc is not part of this disc set.",
      );
      // The disc is noted as detached before the set shrinks, so that the note stays even if the
      // set dissolves. With [a, b, c] led by a, detaching c stores [a, b], while detaching a ends
      // the whole set.
      return removeDiscs(
        withDetached(record, payload.childLibraryGameId),
        current,
        [payload.childLibraryGameId],
        gameById,
      );
    case "reorder": {
      const ordered = payload.orderedLibraryGameIds;
      // Equal length and the presence of each current id together make the new list a mere
      // rearrangement. For [a, b, c], the list [a, a, b] has the right length but fails because c
      // is missing.
      refuseUnless(
        ordered.length === discIds.length && discIds.every((id) => ordered.includes(id)),
        "Disc order no longer matches the active disc set.",
      );
      return storeDiscSet(record, withDiscs(current, ordered));
    }
    case "setBootDisc":
      refuseUnless(
        discIds.includes(payload.bootDiscLibraryGameId),
        "Boot disc must be part of this disc set.",
      );
      return storeDiscSet(record, {
        ...current,
        bootDiscLibraryGameId: payload.bootDiscLibraryGameId,
      });
    default:
      return dissolveDiscSet(record, current);
  }
}

/** The record after the user has deleted games, or moved them to another system. */
export function removeGamesFromDiscSets(
  record: DiscSetRecord,
  gameIds: readonly string[],
  library: GameIds,
): DiscSetRecord {
  // The sets are picked from the record as it was, and each is then changed in the result of the
  // one before, so one call can touch several sets.
  return listDiscSetsOf(record, gameIds).reduce(
    (changed, discSet) => removeDiscs(changed, discSet, gameIds, library),
    withoutDetached(record, gameIds),
  );
}

/** The same for what the library itself tidies away: nothing says that the other discs stay apart. */
export function tidyGamesFromDiscSets(
  record: DiscSetRecord,
  gameIds: readonly string[],
): DiscSetRecord {
  // A copy, since the loop deletes and adds keys.
  const discSetsById = { ...record.discSetsById };
  for (const discSet of listDiscSetsOf(record, gameIds)) {
    // The entry goes first because the set may come back under another id, or not at all.
    delete discSetsById[discSet.id];
    const remaining = withDiscs(discSet, withoutIds(discSet.discLibraryGameIds, gameIds));
    const [firstId, secondId] = remaining.discLibraryGameIds;
    if (!firstId || !secondId) continue;
    // When the parent is gone, the first remaining disc takes its place: [a, b, c] led by a,
    // without a, is stored under b. If a was also the boot disc, `withDiscs` has already chosen b
    // for that.
    const id = gameIds.includes(discSet.id) ? firstId : discSet.id;
    discSetsById[id] = { ...remaining, id, parentLibraryGameId: id };
  }
  return { ...withoutDetached(record, gameIds), discSetsById };
}

function listDiscSetsOf(record: DiscSetRecord, gameIds: readonly string[]): DiscSet[] {
  return Object.values(record.discSetsById).filter((discSet) =>
    discSet.discLibraryGameIds.some((id) => gameIds.includes(id)),
  );
}

/** A set ends with its parent, and when fewer than two discs remain. */
function removeDiscs(
  record: DiscSetRecord,
  discSet: DiscSet,
  gameIds: readonly string[],
  library: GameIds,
): DiscSetRecord {
  const remaining = withoutIds(discSet.discLibraryGameIds, gameIds);
  // Unlike in tidying, no other disc takes over from a removed parent, even if two or more remain.
  if (remaining.length > 1 && !gameIds.includes(discSet.parentLibraryGameId)) {
    return storeDiscSet(record, withDiscs(discSet, remaining));
  }
  // If nothing is left to stay apart, discs that are imported again are one game again.
  const autoGroupKey = remaining.some((id) => library.has(id)) ? discSet.autoGroupKey : null;
  return dissolveDiscSet(record, { ...discSet, autoGroupKey });
}

/**
 * Keeps the boot disc while it is in the new list, else takes the first. An empty list would yield
 * undefined in spite of the cast, so a caller must discard that result, as tidying does.
 */
function withDiscs(discSet: DiscSet, discIds: string[]): DiscSet {
  const bootDiscId = discIds.includes(discSet.bootDiscLibraryGameId)
    ? discSet.bootDiscLibraryGameId
    : (discIds[0] as string);
  return { ...discSet, bootDiscLibraryGameId: bootDiscId, discLibraryGameIds: discIds };
}

function storeDiscSet(record: DiscSetRecord, discSet: DiscSet): DiscSetRecord {
  return { ...record, discSetsById: { ...record.discSetsById, [discSet.id]: discSet } };
}

/**
 * Takes the set out and notes its automatic key, so that detection doesn't form it again from the
 * same names. A null key, as of a set made by hand, adds nothing, and the Set prevents duplicates.
 */
function dissolveDiscSet(record: DiscSetRecord, { id, autoGroupKey }: DiscSet): DiscSetRecord {
  const { [id]: _dissolved, ...discSetsById } = record.discSetsById;
  const suppressed = new Set(record.suppressedAutoGroupKeys);
  if (autoGroupKey) suppressed.add(autoGroupKey);
  return { ...record, discSetsById, suppressedAutoGroupKeys: [...suppressed] };
}

function withDetached(record: DiscSetRecord, gameId: string): DiscSetRecord {
  const { detachedLibraryGameIds = [] } = record;
  return { ...record, detachedLibraryGameIds: [...new Set([...detachedLibraryGameIds, gameId])] };
}

/**
 * Gives the same object back when all ids are noted already, which lets `updateDiscSets` in turn
 * report that nothing has changed.
 */
export function withKeptSaves(record: DiscSetRecord, gameIds: readonly string[]): DiscSetRecord {
  const { keptSavesLibraryGameIds = [] } = record;
  const newIds = withoutIds(gameIds, keptSavesLibraryGameIds);
  if (newIds.length === 0) return record;
  return { ...record, keptSavesLibraryGameIds: [...keptSavesLibraryGameIds, ...newIds] };
}

function withoutDetached(record: DiscSetRecord, gameIds: readonly string[]): DiscSetRecord {
  const { detachedLibraryGameIds } = record;
  if (!detachedLibraryGameIds) return record;
  return { ...record, detachedLibraryGameIds: withoutIds(detachedLibraryGameIds, gameIds) };
}

function withoutIds(ids: readonly string[], others: readonly string[]): string[] {
  return ids.filter((id) => !others.includes(id));
}

/** Sets that the library doesn't show, since games are missing, hold nobody back. */
function isDiscOfAnotherSet(
  record: DiscSetRecord,
  gameId: string,
  parentId: string,
  gameById: ReadonlyMap<string, LibraryGame>,
): boolean {
  // Only discs in the library count. If a set holds a and b, and b is missing, one visible disc is
  // left, so a may join another set.
  return Object.values(record.discSetsById).some(
    (discSet) =>
      discSet.id !== parentId &&
      discSet.discLibraryGameIds.includes(gameId) &&
      gameById.has(discSet.parentLibraryGameId) &&
      discSet.discLibraryGameIds.filter((id) => gameById.has(id)).length > 1,
  );
}

/**
 * The assertion also tells TypeScript that `parent` and `child` are defined after the call, so
 * later lines need no further checks.
 */
function refuseUnless(condition: unknown, message: string): asserts condition {
  if (!condition) throw new Error(message);
}
