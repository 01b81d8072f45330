import type { LibraryGame } from "@retrovane/shared/library";

type PlayedDisc = Pick<LibraryGame, "playMetrics">;

/** Who plays for less has only had a look at the game. */
export const leastPlayedSeconds = 5 * 60;

/**
 * Whether what the disc has saved must stay in view: it never gives way to another disc of its game.
 * Takes discs as `withSavedPlay` describes them.
 */
export function isPlayed({ playMetrics }: PlayedDisc): boolean {
  return playMetrics.secondsPlayed >= leastPlayedSeconds;
}

/** The disc that stands for the game: the one played last, else opened last, else the first. */
export function findLeader<Disc extends PlayedDisc>(discs: readonly Disc[]): Disc | undefined {
  const played = discs.filter(isPlayed);
  const [first, ...others] = played.length > 0 ? played : discs;
  const getTime = (disc: Disc) => disc.playMetrics.lastPlayedAt ?? "";
  return others.reduce(
    (last, disc) => (last && getTime(disc) > getTime(last) ? disc : last),
    first,
  );
}
