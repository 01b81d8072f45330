import { createHash } from "node:crypto";
import { sanitizePathSegment } from "../managed/path-segments.ts";

export const maxRemoteArtworkBytes = 15 * 1024 * 1024;
export const remoteArtworkTimeLimitMs = 60_000;

const supportedArtworkExtensions = ["avif", "jpg", "jpeg", "png", "webp"];

export const artworkExtensionByContentType: ReadonlyMap<string, string> = new Map([
  ["image/avif", "avif"],
  ["image/jpg", "jpg"],
  ["image/jpeg", "jpg"],
  ["image/png", "png"],
  ["image/webp", "webp"],
]);

/** The same picture of the same game always gets the same name. */
export function createArtworkFileName(
  libraryGameId: string,
  sourceName: string,
  bytes: Uint8Array,
): string {
  const hash = createHash("sha1").update(bytes).digest("hex");
  const extension = readExtension(sourceName);
  return `${sanitizePathSegment(libraryGameId || "game")}-${hash}.${
    isSupportedArtworkExtension(extension) ? extension : "png"
  }`;
}

export function isSupportedArtworkExtension(extension: string): boolean {
  return supportedArtworkExtensions.includes(extension);
}

/** Of the last part of a path or address; lower case, without the dot. */
export function readExtension(name: string): string {
  return /\.([^./\\]*)$/.exec(name)?.[1]?.toLowerCase() ?? "";
}

export function readMediaType(headers: Headers): string {
  return (headers.get("content-type") ?? "").split(";", 1)[0]?.trim().toLowerCase() ?? "";
}

/** A log-in or error page, whatever its address ends with. */
export function isPageOrData(mediaType: string): boolean {
  return /^text\/|[/+](?:html|json|xhtml\+xml)$/.test(mediaType);
}
