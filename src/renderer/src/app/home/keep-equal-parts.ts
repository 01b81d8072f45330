import { keepIfEqual } from "@retrovane/shared/equality";
import type { LibraryGame } from "@retrovane/shared/library";
import type { DesktopHomeModel } from "./desktop-home.ts";

/** The next model, made of the shown one's objects wherever they are equal: those draw nothing anew. */
export function keepEqualParts(
  shown: DesktopHomeModel | undefined,
  next: DesktopHomeModel,
): DesktopHomeModel {
  if (!shown) return next;
  return keepIfEqual(shown, {
    avatarServiceUrl: next.avatarServiceUrl,
    cheatsConfigured: next.cheatsConfigured,
    connectedControllers: keepIfEqual(shown.connectedControllers, next.connectedControllers),
    libraryGames: keepEqualGames(shown.libraryGames, next.libraryGames),
    metadataConfigured: next.metadataConfigured,
    platformFilters: keepIfEqual(shown.platformFilters, next.platformFilters),
    watchFolders: keepIfEqual(shown.watchFolders, next.watchFolders),
    websiteUrl: next.websiteUrl,
  });
}

function keepEqualGames(shown: readonly LibraryGame[], next: readonly LibraryGame[]) {
  if (next === shown) return shown;
  const shownGames = new Map(shown.map((game) => [game.id, game]));
  return keepIfEqual(
    shown,
    next.map((game) => keepIfEqual(shownGames.get(game.id), game)),
  );
}
