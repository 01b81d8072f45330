import type { LibraryGame } from "@retrovane/shared/library";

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
