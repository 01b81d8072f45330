/** Of a game that was lent for a room, before the room's code: it never joins the library. */
export const borrowedGameIdStart = "netplay-temp-";

/** Leaves room for the rest of the sentence. */
const longestTitle = 150;

/** What a player reads when a game's file is gone, or all that was in it. */
export function describeMissingGame(
  gameId: string,
  title: string,
  state: "empty" | "missing" = "missing",
): string {
  const name = title.length > longestTitle ? `${title.slice(0, longestTitle)}...` : title;
  const problem = `The file of ${name} is ${state}.`;
  if (gameId.startsWith(borrowedGameIdStart)) return problem;
  return `${problem} Add the game to your library again.`;
}
