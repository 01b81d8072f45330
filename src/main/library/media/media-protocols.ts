/*
 * Answers requests for the app's own media schemes with files from the managed library folders. A
 * request goes through the same stages in each handler: the address is parsed into names, the
 * names are checked, the path resolver turns them into a file path, and the file is sent or a 404
 * takes its place. Pictures are read whole through serveImages, whereas clips go through
 * answerWithFile, which understands byte ranges. The schemes must be declared with their
 * privileges before Electron is ready, and the handlers are registered separately.
 */
import { createReadStream } from "node:fs";
import { readFile } from "node:fs/promises";
import path from "node:path";
import { Readable } from "node:stream";
import type { ReadableStream } from "node:stream/web";
import { desktopNetplaySaveStateSessionKey } from "@retrovane/shared/emulation";
import { readCoverCopyWidth } from "@retrovane/shared/library";
import { type CustomScheme, protocol } from "electron";
import { findCoverCopy } from "../artwork/cover-copies.ts";
import { findFile } from "../find-file.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { isSafePathSegment } from "../managed/path-segments.ts";
import { parseRangeHeader } from "./byte-range.ts";
import {
  desktopArtworkProtocolScheme,
  desktopClipLibraryProtocolScheme,
  desktopMediaProtocolSchemes,
  desktopSaveStateLibraryPreviewProtocolScheme,
  desktopSaveStatePreviewProtocolScheme,
  desktopScreenshotPreviewProtocolScheme,
  managedMediaHost,
} from "./media-urls.ts";

// Pictures drawn on a canvas can be read back only when their address allows it.
const imagePrivileges = {
  corsEnabled: true,
  secure: true,
  standard: true,
  supportFetchAPI: true,
};

/**
 * Only the clip scheme gets the stream privilege, because video elements expect a buffered
 * response from a custom scheme unless it is declared as streaming.
 */
const mediaSchemes: CustomScheme[] = desktopMediaProtocolSchemes.map((scheme) => ({
  scheme,
  privileges: { ...imagePrivileges, stream: scheme === desktopClipLibraryProtocolScheme },
}));

/**
 * Keys are in lower case, so look-ups must lower the extension first.
 */
const contentTypeByExtension: Record<string, string> = {
  ".avif": "image/avif",
  ".jpeg": "image/jpeg",
  ".jpg": "image/jpeg",
  ".png": "image/png",
  ".webp": "image/webp",
};

type Paths = DesktopManagedLibraryPathResolver;

/** Must run before the shell is ready. */
export function registerDesktopProtocolSchemes(): void {
  // Electron accepts this call only once, so the schemes have to be passed together in one list.
  protocol.registerSchemesAsPrivileged(mediaSchemes);
}

export function registerDesktopArtworkProtocol(paths: Paths): void {
  serveImages(desktopArtworkProtocolScheme, async (url) => {
    const relativePath = normalizeRelativeArtworkPath(url);
    if (!relativePath) return null;
    const coverPath = path.join(paths.getPaths().artworkDirectoryPath, relativePath);
    // The width comes from the query, which the path above leaves out. Without a width the
    // original cover is served.
    const width = readCoverCopyWidth(url.href);
    return width === undefined ? coverPath : findCoverCopy(coverPath, width);
  });
}

export function registerDesktopSaveStatePreviewProtocol(paths: Paths): void {
  serveImages(desktopSaveStatePreviewProtocolScheme, (url) => {
    const preview = parseSaveStatePreviewRequest(url);
    if (!preview) return null;
    const { coreId, gameId, isNetplay, slotId } = preview;
    // The same slot can exist in three places: directly under the game, under a core, and under a
    // core for netplay. Without a core the first is meant; parsing has already refused netplay
    // without one.
    if (coreId === null) return paths.resolveSaveStatePreviewFilePath(gameId, slotId);
    if (!isNetplay) return paths.resolveCoreSaveStatePreviewFilePath(gameId, coreId, slotId);
    return paths.resolveNetplayCoreSaveStatePreviewFilePath(
      gameId,
      coreId,
      desktopNetplaySaveStateSessionKey,
      slotId,
    );
  });
}

export function registerDesktopSaveStateLibraryPreviewProtocol(paths: Paths): void {
  serveImages(desktopSaveStateLibraryPreviewProtocolScheme, (url) => {
    // An address with a foreign host or a broken escape gives null, which turns into an empty list
    // here. The names are then undefined and fail the checks below.
    const [gameId, entryId, fileName] = parseSegments(url) ?? [];
    if (!isSafePathSegment(gameId) || !isSafePathSegment(entryId)) return null;
    if (fileName !== "preview.png") return null;
    return paths.resolveSaveStateLibraryEntryPreviewFilePath(gameId, entryId);
  });
}

export function registerDesktopScreenshotPreviewProtocol(paths: Paths): void {
  serveImages(desktopScreenshotPreviewProtocolScheme, (url) => {
    const segments = parseSegments(url);
    const [gameId, fileName] = segments ?? [];
    // The count is checked as well as the names, so that a longer path isn't answered with the
    // file that its first two segments name.
    if (segments?.length !== 2 || !isSafePathSegment(gameId)) return null;
    if (!isSafePathSegment(fileName) || !fileName.endsWith(".png")) return null;
    // The resolver is given the name without its extension: "My Shot.png" is passed on as "My
    // Shot".
    return paths.resolveScreenshotFilePath(gameId, fileName.slice(0, -".png".length));
  });
}

export function registerDesktopClipLibraryProtocol(paths: Paths): void {
  protocol.handle(desktopClipLibraryProtocolScheme, async (request) => {
    const clip = parseClipRequest(new URL(request.url));
    if (!clip) return notFound();
    // parseClipRequest lets through only .mp4 names and thumbnail.png, so whatever is no video
    // here is the thumbnail.
    const isVideo = clip.fileName.endsWith(".mp4");
    const filePath = isVideo
      ? paths.resolveClipLibraryEntryVideoFilePath(clip.gameId, clip.entryId, clip.fileName)
      : paths.resolveClipLibraryEntryThumbnailFilePath(clip.gameId, clip.entryId);
    const contentType = isVideo ? "video/mp4" : "image/png";
    return answerWithFile(filePath, contentType, request.headers.get("range"));
  });
}

/** Videos are streamed from disk, so that they start and seek without being read whole. */
async function answerWithFile(
  filePath: string,
  contentType: string,
  rangeHeader: string | null,
): Promise<Response> {
  const file = await findFile(filePath);
  if (!file) return notFound();
  // The size is needed to work out open and suffix ranges: for 28 bytes, "bytes=-3" becomes 25 to
  // 27.
  const range = parseRangeHeader(rangeHeader, file.size);
  if (range === "invalid") {
    // The size after the slash tells the player which ranges it could ask for instead.
    return new Response(null, {
      status: 416,
      headers: { "Content-Range": `bytes */${file.size}` },
    });
  }
  const headers = new Headers({ "Accept-Ranges": "bytes", "Content-Type": contentType });
  // Both ends of a range are inclusive, hence the added 1: bytes 6 to 9 are 4 bytes.
  // createReadStream counts start and end the same way, so the range goes to it unchanged.
  headers.set("Content-Length", String(range ? range.end - range.start + 1 : file.size));
  if (range) headers.set("Content-Range", `bytes ${range.start}-${range.end}/${file.size}`);
  const body = Readable.toWeb(createReadStream(filePath, range)) as ReadableStream<Uint8Array>;
  return new Response(body, { status: range ? 206 : 200, headers });
}

function serveImages(
  scheme: string,
  resolveFilePath: (url: URL) => string | null | Promise<string | null>,
): void {
  protocol.handle(scheme, async (request) => {
    const filePath = await resolveFilePath(new URL(request.url));
    // A failed read, for whatever reason, ends as a 404 instead of an error in the handler. An
    // empty file is still served, since an empty buffer is truthy.
    const bytes = filePath === null ? null : await readFile(filePath).catch(() => null);
    if (!filePath || !bytes) return notFound();
    const extension = path.extname(filePath).toLowerCase();
    // The open origin header goes with the corsEnabled privilege; a page needs both to read the
    // pixels back from a canvas.
    return new Response(bytes, {
      headers: {
        "Access-Control-Allow-Origin": "*",
        "Content-Type": contentTypeByExtension[extension] ?? "application/octet-stream",
      },
    });
  });
}

function notFound(): Response {
  return new Response(null, { status: 404 });
}

/** Older addresses put the file name in the place of the host. */
function normalizeRelativeArtworkPath(url: URL): string | null {
  // With "cover.PNG" as host and "/" as path, this gives "cover.PNG/", and the next line takes the
  // slash off.
  const rawPath = url.host === managedMediaHost ? url.pathname : `${url.host}${url.pathname}`;
  // Decoding comes before the check for "..", so that dots and slashes written as %2e and %2f are
  // seen too. Inner slashes stay, because covers may lie in subfolders.
  const relativePath = decode(rawPath)?.replace(/^\/+|\/+$/g, "");
  return relativePath && !relativePath.includes("..") ? relativePath : null;
}

function parseSaveStatePreviewRequest(url: URL) {
  const segments = parseSegments(url);
  // An empty path passes this check, as every() is true for an empty list. The missing gameId
  // refuses it further down.
  if (!segments?.every(isSafePathSegment)) return null;
  const isNetplay = segments[0] === "netplay";
  const [gameId, ...names] = isNetplay ? segments.slice(1) : segments;
  // The file name is taken off the end first, so what is left can be at most a core. For
  // "netplay/game/core/slot-1.png" that gives the game "game", the core "core" and the slot
  // "slot-1".
  const fileName = names.pop();
  const [coreId = null, ...others] = names;
  if (!gameId || !fileName?.endsWith(".png")) return null;
  if (others.length > 0 || (isNetplay && coreId === null)) return null;
  return { coreId, gameId, isNetplay, slotId: fileName.slice(0, -".png".length) };
}

function parseClipRequest(url: URL) {
  const segments = parseSegments(url);
  if (segments?.length !== 3 || !segments.every(isSafePathSegment)) return null;
  // The cast rests on the length check above.
  const [gameId, entryId, fileName] = segments as [string, string, string];
  if (fileName !== "thumbnail.png" && !fileName.endsWith(".mp4")) return null;
  return { entryId, fileName, gameId };
}

function parseSegments(url: URL): string[] | null {
  if (url.host !== managedMediaHost) return null;
  // Splitting comes before decoding, so an encoded slash stays inside its segment, where the
  // segment check can refuse it. The filter drops the empty text before the leading slash.
  const segments = url.pathname.split("/").filter(Boolean).map(decode);
  return segments.every((segment) => segment !== null) ? segments : null;
}

function decode(text: string): string | null {
  try {
    // Malformed escapes such as %E0 make decodeURIComponent throw, and callers treat the resulting
    // null as an address they don't know.
    return decodeURIComponent(text);
  } catch {
    return null;
  }
}
