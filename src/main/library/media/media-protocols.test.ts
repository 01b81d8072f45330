/*
 * Runs the five media protocol handlers without a window or a network. The registrations hand
 * their handlers to a stub of protocol.handle, which files them by scheme, and answer() picks one
 * by the address and calls it with a plain Request. Each test gets a fresh user data folder in
 * which almost every file holds its own relative name, so the body of a response tells which file
 * was served. The tables cover addresses that are served, addresses answered with 404, and byte
 * ranges of a video.
 */
import path from "node:path";
import { createTestFolder, writeFiles } from "@retrovane/node-kit/testing/test-files";
import { createCoverSourceSet } from "@retrovane/shared/library";
import { app, protocol } from "electron";
import { beforeAll, beforeEach, expect, it, vi } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import {
  registerDesktopArtworkProtocol,
  registerDesktopClipLibraryProtocol,
  registerDesktopSaveStateLibraryPreviewProtocol,
  registerDesktopSaveStatePreviewProtocol,
  registerDesktopScreenshotPreviewProtocol,
} from "./media-protocols.ts";
import {
  createDesktopArtworkAssetUrl,
  createDesktopClipLibraryThumbnailUrl,
  createDesktopClipLibraryVideoUrl,
  createDesktopSaveStateLibraryPreviewUrl,
  createDesktopSaveStatePreviewUrl,
  createDesktopScreenshotPreviewUrl,
} from "./media-urls.ts";

type Handler = (request: Request) => Promise<Response>;
/**
 * Keys carry the trailing colon, as URL.protocol does, so that answer() can look a handler up
 * without cutting the address apart.
 */
const handlers = new Map<string, Handler>();

// Registration happens once, while the user data folder changes before each test. The tests
// therefore count on the path resolver asking for that folder at the time of a request instead of
// keeping the first one.
beforeAll(() => {
  vi.spyOn(protocol, "handle").mockImplementation((scheme, handler) => {
    handlers.set(`${scheme}:`, handler as unknown as Handler);
  });
  const paths = new DesktopManagedLibraryPathResolver();
  registerDesktopArtworkProtocol(paths);
  registerDesktopClipLibraryProtocol(paths);
  registerDesktopSaveStatePreviewProtocol(paths);
  registerDesktopSaveStateLibraryPreviewProtocol(paths);
  registerDesktopScreenshotPreviewProtocol(paths);
});

beforeEach(async () => {
  const folder = await createTestFolder();
  app.setPath("userData", folder);
  // These paths lie below managed-library, and each is also the text of its file.
  const names = [
    "artwork/cover.PNG",
    "artwork/covers/old.gif",
    "clips/game/entry/My Clip.mp4",
    "clips/game/entry/thumbnail.png",
    "clips/game/entry/metadata.json",
    "save-states/game/slot-1.png",
    "save-states/game/core/slot-1.png",
    "save-states/.netplay/game/core/netplay/slot-1.png",
    "save-state-library/game/entry/preview.png",
    "screenshots/game/My Shot.png",
  ];
  const files = names.map((name) => [path.join("managed-library", name), name]);
  // secret.png lies outside managed-library, two folders above the artwork. It has to exist:
  // otherwise the address that climbs out with ".." would get its 404 merely because there was
  // nothing to read.
  await writeFiles(folder, { ...Object.fromEntries(files), "secret.png": "secret" });
  await writeFiles(folder, { "managed-library/clips/game/entry/empty.mp4": "" });
});

/**
 * A missing range sends no header at all, which is a different case from a header that can't be
 * parsed.
 */
function answer(url: string, range?: string): Promise<Response> {
  const request = new Request(url, { headers: range === undefined ? {} : { range } });
  return (handlers.get(new URL(url).protocol) as Handler)(request);
}

// Rows hold address, content type and the expected file. The .gif gets the general type because
// the table of types has no entry for it. Netplay without a core falls back to the preview
// directly under the game, and the save state library ignores what follows preview.png. Cache keys
// such as "1.5" have no influence on the file chosen.
it.each([
  [createDesktopArtworkAssetUrl("cover.PNG"), "image/png", "artwork/cover.PNG"],
  [
    "retrovane-artwork://managed/covers/old.gif",
    "application/octet-stream",
    "artwork/covers/old.gif",
  ],
  ["retrovane-artwork://cover.PNG/", "image/png", "artwork/cover.PNG"],
  [
    createDesktopClipLibraryVideoUrl("game", "entry", "My Clip.mp4", "1.5"),
    "video/mp4",
    "clips/game/entry/My Clip.mp4",
  ],
  [
    createDesktopClipLibraryThumbnailUrl("game", "entry"),
    "image/png",
    "clips/game/entry/thumbnail.png",
  ],
  [
    createDesktopSaveStatePreviewUrl("game", null, "slot-1", "1", "netplay"),
    "image/png",
    "save-states/game/slot-1.png",
  ],
  [
    createDesktopSaveStatePreviewUrl("game", "core", "slot-1"),
    "image/png",
    "save-states/game/core/slot-1.png",
  ],
  [
    createDesktopSaveStatePreviewUrl("game", "core", "slot-1", "1", "netplay"),
    "image/png",
    "save-states/.netplay/game/core/netplay/slot-1.png",
  ],
  [
    `${createDesktopSaveStateLibraryPreviewUrl("game", "entry")}/more`,
    "image/png",
    "save-state-library/game/entry/preview.png",
  ],
  [
    createDesktopScreenshotPreviewUrl("game", "My Shot.png", "1"),
    "image/png",
    "screenshots/game/My Shot.png",
  ],
])("serves %s as %s", async (url, contentType, content) => {
  const response = await answer(url);
  expect([response.status, response.headers.get("Content-Type")]).toEqual([200, contentType]);
  expect(await response.text()).toBe(content);
});

// cover.PNG contains text instead of a picture, so no smaller copy of it can be made. The test
// thus needs one real picture and one broken one.
it("gives cards a small copy of a cover, and the whole of one that can't be made small", async () => {
  const { default: sharp } = await import("sharp");
  const folder = path.join(app.getPath("userData"), "managed-library", "artwork");
  const size = { height: 800, width: 600 };
  await sharp({ create: { ...size, background: "red", channels: 3 } }).toFile(`${folder}/big.png`);
  // A source set is a list such as "address 200w, address 400w". Splitting at the comma gives the
  // entries, and the part before the space is the address to request.
  const addresses =
    createCoverSourceSet(createDesktopArtworkAssetUrl("big.png"))?.split(", ") ?? [];
  const widths = addresses.map(async (address) => {
    const response = await answer(address.split(" ")[0] ?? "");
    expect(response.headers.get("Content-Type")).toBe("image/webp");
    return (await sharp(await response.arrayBuffer()).metadata()).width;
  });
  // Promise.all keeps the order of the entries, so the widths can be compared as a list although
  // the answers may finish in another order.
  expect(await Promise.all(widths)).toEqual([200, 400]);

  const broken = await answer(`${createDesktopArtworkAssetUrl("cover.PNG")}?width=200`);
  expect(await broken.text()).toBe("artwork/cover.PNG");
});

// Several of these name files that do exist, such as metadata.json, so the address itself must be
// refused. %E0 is an unfinished UTF-8 sequence that can't be decoded, and %2F hides a slash inside
// one segment.
it.each([
  "retrovane-artwork://managed/",
  "retrovane-artwork://managed/missing.png",
  "retrovane-artwork://managed/%2e%2e%2f..%2fsecret.png",
  "retrovane-artwork://managed/%E0",
  "retrovane-clip://elsewhere/game/entry/thumbnail.png",
  "retrovane-clip://managed/game/entry/metadata.json",
  "retrovane-clip://managed/game/entry/more/thumbnail.png",
  "retrovane-clip://managed/game/entry/%E0.mp4",
  "retrovane-state-preview://managed/netplay/game/slot-1.png",
  "retrovane-state-preview://managed/game/core/slot-1/more.png",
  "retrovane-state-preview://managed/slot-1.png",
  "retrovane-save-state-library://managed/game/entry/state.ss",
  "retrovane-screenshot://elsewhere/game/My%20Shot.png",
  "retrovane-screenshot://managed/game/My%2FShot.png",
])("answers %s with 404", async (url) => {
  const response = await answer(url);
  expect([response.status, await response.text()]).toEqual([404, ""]);
});

const video = createDesktopClipLibraryVideoUrl("game", "entry", "My Clip.mp4");
/**
 * The text has 28 characters, all ASCII, so bytes and characters count alike. "game" takes bytes 6
 * to 9 and "mp4" bytes 25 to 27.
 */
const videoText = "clips/game/entry/My Clip.mp4";
const empty = createDesktopClipLibraryVideoUrl("game", "entry", "empty.mp4");

// An end past the file is cut to the last byte, as in 25-99, and a suffix longer than the file
// gives the whole of it. Several ranges at once, reversed ones and an empty suffix get 416. An
// empty file has no byte 0, so even "bytes=0-" fails there, while a request without a range
// succeeds.
it.each([
  [video, undefined, 200, null, videoText],
  [video, "bytes=0-", 206, "bytes 0-27/28", videoText],
  [video, " bytes=6-9 ", 206, "bytes 6-9/28", "game"],
  [video, "bytes=25-99", 206, "bytes 25-27/28", "mp4"],
  [video, "bytes=-3", 206, "bytes 25-27/28", "mp4"],
  [video, "bytes=-99", 206, "bytes 0-27/28", videoText],
  [video, "bytes=28-", 416, "bytes */28", ""],
  [video, "bytes=5-4", 416, "bytes */28", ""],
  [video, "bytes=0-1,3-4", 416, "bytes */28", ""],
  [video, "bytes=-", 416, "bytes */28", ""],
  [video, "bytes=-0", 416, "bytes */28", ""],
  [video, "bytes=0-99999999999999999999", 416, "bytes */28", ""],
  [empty, undefined, 200, null, ""],
  [empty, "bytes=0-", 416, "bytes */0", ""],
])("answers %s for the range %s with %i %s", async (url, range, status, contentRange, text) => {
  const response = await answer(url, range);
  const { headers } = response;
  expect([response.status, headers.get("Content-Range")]).toEqual([status, contentRange]);
  // Refusals carry no Content-Length of their own, so only answers with content are compared.
  if (status !== 416) expect(headers.get("Content-Length")).toBe(String(text.length));
  expect(await response.text()).toBe(text);
});
