import type { DesktopHomeModel } from "./desktop-home.ts";

/** The next model, made of the shown one's objects wherever they are equal: those draw nothing anew. */
export function keepEqualParts(
  shown: DesktopHomeModel | undefined,
  next: DesktopHomeModel,
): DesktopHomeModel {
  if (!shown) return next;
  const shownGames = new Map(shown.libraryGames.map((game) => [game.id, game]));
  const libraryGames = next.libraryGames.map((game) => keepIfEqual(shownGames.get(game.id), game));
  return keepIfEqual(shown, {
    avatarServiceUrl: next.avatarServiceUrl,
    cheatsConfigured: next.cheatsConfigured,
    connectedControllers: keepIfEqual(shown.connectedControllers, next.connectedControllers),
    libraryGames: keepIfEqual(shown.libraryGames, libraryGames),
    metadataConfigured: next.metadataConfigured,
    platformFilters: keepIfEqual(shown.platformFilters, next.platformFilters),
    watchFolders: keepIfEqual(shown.watchFolders, next.watchFolders),
  });
}

function keepIfEqual<Part>(shown: Part | undefined, next: Part): Part {
  return shown !== undefined && isEqual(shown, next) ? shown : next;
}

function isEqual(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (!isRecord(one) || !isRecord(other)) return false;
  const keys = Object.keys(one);
  return (
    keys.length === Object.keys(other).length &&
    keys.every((key) => key in other && isEqual(one[key], other[key]))
  );
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null;
}
