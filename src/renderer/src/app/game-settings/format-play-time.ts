/**
 * Formats seconds as whole minutes, rounded down: 3725 gives "1h 2m", a negative number "0m".
 */
export function formatPlayTime(secondsPlayed: number): string {
  const minutes = Math.floor(Math.max(0, secondsPlayed) / 60);
  const hours = Math.floor(minutes / 60);
  return hours > 0 ? `${hours}h ${minutes % 60}m` : `${minutes}m`;
}
