import type { LibraryGame } from "@retrovane/shared/library";
import { isOfGroup } from "./disc-set-match.ts";
import type { LibraryGameDiscSetEntry as DiscSet } from "./disc-set-record.ts";

export type PlayedDisc = Pick<LibraryGame, "id" | "playMetrics">;

/** A disc that was started. */
export interface SavedDisc {
  /** Whether what it has saved must stay in view. */
  hasKeptSaves: boolean;
  id: string;
  lastPlayedAt: string;
}

/** Who plays for less has only had a look at the game. */
const leastPlayedSeconds = 5 * 60;

export function isPlayed({ secondsPlayed }: LibraryGame["playMetrics"]): boolean {
  return secondsPlayed >= leastPlayedSeconds;
}

/**
 * The disc that stands for the game, which goes on from its saves alone. The one that does so now
 * stays until it has nothing worth keeping, and another disc has.
 */
export function findLeader(
  startedDiscs: readonly SavedDisc[],
  currentId?: string,
): SavedDisc | undefined {
  const current = startedDiscs.filter(({ id }) => id === currentId);
  const byLastPlay = [...startedDiscs].sort((a, b) => b.lastPlayedAt.localeCompare(a.lastPlayedAt));
  const candidates = [...current, ...byLastPlay];
  return candidates.find(({ hasKeptSaves }) => hasKeptSaves) ?? candidates[0];
}

/** The set, led by the right one of its discs; `stored` is what it was before, unless it is new. */
export function withLeader(
  discSet: DiscSet,
  stored: DiscSet | undefined,
  discs: readonly LibraryGame[],
  savedDiscs: ReadonlyMap<string, SavedDisc>,
): DiscSet {
  // What the user has attached under another name is hardly what the game starts with.
  const isOfGame = (disc: LibraryGame) => isOfGroup(disc, discSet);
  const candidates = discs.flatMap((disc) => {
    const savedDisc = savedDiscs.get(disc.id);
    const isRightful = savedDisc?.hasKeptSaves || disc.id === stored?.id;
    return savedDisc && (isRightful || isOfGame(disc)) ? savedDisc : [];
  });
  const firstDisc = discSet === stored ? undefined : discs.find(isOfGame);
  const leader = findLeader(candidates, stored?.id) ?? firstDisc;
  return leader && leader.id !== discSet.id ? withParent(discSet, leader.id) : discSet;
}

type LedDiscs = Pick<DiscSet, "bootDiscLibraryGameId" | "parentLibraryGameId">;

/** Starts with its parent unless the user has chosen another disc for that. */
export function withParent<Stored extends LedDiscs>(discSet: Stored, id: string): Stored {
  const { bootDiscLibraryGameId, parentLibraryGameId } = discSet;
  const isBootDiscChosen = bootDiscLibraryGameId !== parentLibraryGameId;
  return {
    ...discSet,
    bootDiscLibraryGameId: isBootDiscChosen ? bootDiscLibraryGameId : id,
    id,
    parentLibraryGameId: id,
  };
}
