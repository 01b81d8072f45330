/*
 * Builds the addresses under which the page asks for managed pictures and clips, and holds the
 * scheme and host names that the protocol handlers match against. The exported functions choose a
 * scheme and the order of the path segments, and createMediaUrl encodes and joins them. The
 * handlers read the segments back by position, so a change of order here needs the same change
 * there.
 */
import type { SaveDataMode } from "@retrovane/shared/emulation";

export const desktopArtworkProtocolScheme = "retrovane-artwork";
export const desktopClipLibraryProtocolScheme = "retrovane-clip";
export const desktopSaveStatePreviewProtocolScheme = "retrovane-state-preview";
export const desktopSaveStateLibraryPreviewProtocolScheme = "retrovane-save-state-library";
export const desktopScreenshotPreviewProtocolScheme = "retrovane-screenshot";

/**
 * The privileges are registered from this list. A new scheme has to be added here too, or it is
 * handled without them.
 */
export const desktopMediaProtocolSchemes = [
  desktopArtworkProtocolScheme,
  desktopClipLibraryProtocolScheme,
  desktopSaveStatePreviewProtocolScheme,
  desktopSaveStateLibraryPreviewProtocolScheme,
  desktopScreenshotPreviewProtocolScheme,
];

/**
 * In a standard scheme the part after the two slashes is the host. A fixed host keeps the first
 * segment, such as a game id, from being taken for it.
 */
export const managedMediaHost = "managed";

// A cache key changes when the file does, so that the page never shows an old picture.

export function createDesktopArtworkAssetUrl(fileName: string): string {
  // The name is one segment, so a slash in it is sent as %2F. The artwork handler decodes the path
  // as a whole and gets the subfolder back.
  return createMediaUrl(desktopArtworkProtocolScheme, [fileName]);
}

export function createDesktopSaveStatePreviewUrl(
  gameId: string,
  coreId: string | null,
  slotId: string,
  cacheKey?: string,
  saveDataMode: SaveDataMode = "singlePlayer",
): string {
  const segments = [gameId, ...(coreId === null ? [] : [coreId]), `${slotId}.png`];
  // Netplay previews are kept by core, so without a core the mode is ignored and the address is
  // that of the game's plain preview.
  if (saveDataMode === "netplay" && coreId !== null) segments.unshift("netplay");
  return createMediaUrl(desktopSaveStatePreviewProtocolScheme, segments, cacheKey);
}

export function createDesktopSaveStateLibraryPreviewUrl(
  gameId: string,
  entryId: string,
  cacheKey?: string,
): string {
  return createMediaUrl(
    desktopSaveStateLibraryPreviewProtocolScheme,
    [gameId, entryId, "preview.png"],
    cacheKey,
  );
}

export function createDesktopScreenshotPreviewUrl(
  gameId: string,
  fileName: string,
  cacheKey?: string,
): string {
  return createMediaUrl(desktopScreenshotPreviewProtocolScheme, [gameId, fileName], cacheKey);
}

export function createDesktopClipLibraryVideoUrl(
  gameId: string,
  entryId: string,
  videoFileName: string,
  cacheKey?: string,
): string {
  // The handler serves a video only when this name ends in ".mp4".
  return createMediaUrl(
    desktopClipLibraryProtocolScheme,
    [gameId, entryId, videoFileName],
    cacheKey,
  );
}

export function createDesktopClipLibraryThumbnailUrl(
  gameId: string,
  entryId: string,
  cacheKey?: string,
): string {
  return createMediaUrl(
    desktopClipLibraryProtocolScheme,
    [gameId, entryId, "thumbnail.png"],
    cacheKey,
  );
}

function createMediaUrl(scheme: string, segments: string[], cacheKey?: string): string {
  // Encoding the segments one by one keeps "/", "?" and "#" in a name from changing the shape of
  // the address: "My Clip.mp4" becomes "My%20Clip.mp4".
  const path = segments.map(encodeURIComponent).join("/");
  // The handlers go by the path for choosing a file, so the key only makes the address a different
  // one for the cache.
  const query = cacheKey === undefined ? "" : `?v=${encodeURIComponent(cacheKey)}`;
  return `${scheme}://${managedMediaHost}/${path}${query}`;
}
