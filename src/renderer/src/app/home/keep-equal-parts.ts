import { keepEqualItems, keepIfEqual } from "@retrovane/shared/equality";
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
    libraryGames: keepEqualItems(shown.libraryGames, next.libraryGames, "id"),
    metadataConfigured: next.metadataConfigured,
    platformFilters: keepIfEqual(shown.platformFilters, next.platformFilters),
    watchFolders: keepIfEqual(shown.watchFolders, next.watchFolders),
    websiteUrl: next.websiteUrl,
  });
}
