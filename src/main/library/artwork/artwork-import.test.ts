/*
 * Runs the importer against a real folder and a local web server, covering names, picked files,
 * downloads and refusals. Each test gets a fresh folder that serves as Electron's user data, so
 * what was stored can be read back from disk. The refusal tests for downloads also check that
 * nothing was left in the artwork folder.
 */
import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import path from "node:path";
import { createTestFolder, readFiles } from "@retrovane/node-kit/testing/test-files";
import { app } from "electron";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { DesktopArtworkAssetImporter } from "./artwork-asset-importer.ts";
import { createArtworkFileName, maxRemoteArtworkBytes } from "./artwork-image.ts";

const picture = Buffer.from("picture");
/**
 * The SHA-1 of the picture's bytes, written out so that a change to the naming scheme shows up as
 * a failure.
 */
const pictureHash = "0e66b49d04a43c19bcb2e13a53aff5d174f610fc";

let folder: string;
let importer: DesktopArtworkAssetImporter;

beforeEach(async () => {
  // Both files hold the same bytes, so only their names can make a difference.
  folder = await createTestFolder({ "Cover.JPEG": "picture", "cover.gif": "picture" });
  // The managed library lies below this folder, which is how readArtwork finds its files.
  app.setPath("userData", folder);
  importer = new DesktopArtworkAssetImporter(new DesktopManagedLibraryPathResolver());
});

async function serve(answer: RequestListener): Promise<string> {
  // Port 0 lets the system pick a free one, which is read back once the server listens.
  const server = createServer(answer).listen(0, "127.0.0.1");
  onTestFinished(() => {
    // Closing the server alone would leave open connections running, such as that of the endless
    // picture.
    server.closeAllConnections();
    server.close();
  });
  await once(server, "listening");
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

async function readArtwork(): Promise<string[]> {
  const filePaths = Object.keys(await readFiles(folder));
  // Leaves out the source files, which lie in the same test folder.
  return filePaths.filter((filePath) => filePath.startsWith("managed-library/artwork/"));
}

test.each([
  ["game", "Cover.JPEG", "jpeg"],
  ["game", "cover.gif", "png"],
  ["a/b: c", "remote:cover.webp", "webp"],
  ["", "no extension", "png"],
])("names a picture of game %j from %j", (gameId, sourceName, extension) => {
  // The slash, the colon and the space each become an underscore, hence two in a row before "c".
  // An empty id falls back to "game".
  const gamePart = { "": "game", "a/b: c": "a_b__c", game: "game" }[gameId];
  expect(createArtworkFileName(gameId, sourceName, picture)).toBe(
    `${gamePart}-${pictureHash}.${extension}`,
  );
});

test("copies a picked file into the library, once", async () => {
  const request = { libraryGameId: "game", sourceFilePath: path.join(folder, "Cover.JPEG") };
  const first = await importer.importArtworkAsset(request);
  // The second import has to give the same address, and the listing below shows a single file.
  expect(await importer.importArtworkAsset(request)).toEqual(first);
  expect(first.coverAssetUrl).toBe(`retrovane-artwork://managed/game-${pictureHash}.jpeg`);
  expect(await readArtwork()).toEqual([`managed-library/artwork/game-${pictureHash}.jpeg`]);
});

// The cases cover a type with parameters, no type at all with a query after the name, and a type
// that says nothing about pictures.
test.each([
  ["/cover", "image/png; charset=binary", "png"],
  ["/cover.webp?size=2", undefined, "webp"],
  ["/cover.jpg", "application/octet-stream", "jpg"],
])("takes %s served as %s", async (address, contentType, extension) => {
  const host = await serve((_request, response) => {
    if (contentType) response.setHeader("Content-Type", contentType);
    response.end(picture);
  });
  // The spaces around the address must be trimmed, and the empty file path shows that the file
  // isn't touched when there is an address.
  const { coverAssetUrl } = await importer.importArtworkAsset({
    libraryGameId: "game",
    sourceFilePath: "",
    sourceUrl: ` ${host}${address} `,
  });
  expect(coverAssetUrl).toBe(`retrovane-artwork://managed/game-${pictureHash}.${extension}`);
});

const notAPicture = "Artwork URL must point to an AVIF, JPG, PNG, or WEBP image.";

test.each<[string, string, RequestListener]>([
  ["a log-in page at a picture's address", notAPicture, answerWith("text/html; charset=utf-8")],
  ["data at a picture's address", notAPicture, answerWith("application/problem+json")],
  ["a picture without an end", "Artwork image is too large.", answerWithEndlessPicture],
  [
    "a picture announced as too large",
    "Artwork image is too large.",
    (_request, response) => {
      // 20,000,000 bytes is over the limit of 15,728,640. Only the headers are sent, so the
      // refusal has to come from the announced length, not from counting.
      response.writeHead(200, { "Content-Length": 20_000_000, "Content-Type": "image/png" });
      response.flushHeaders();
    },
  ],
  [
    "a missing picture",
    "Artwork download failed with HTTP 404.",
    (_request, response) => response.writeHead(404).end(),
  ],
  [
    "a connection that breaks",
    "Artwork could not be downloaded. Check the address and your connection.",
    (request) => request.socket.destroy(),
  ],
])("refuses %s", async (_name, message, answer) => {
  // The address ends in ".png" each time, so a refusal can't come from the name.
  const sourceUrl = `${await serve(answer)}/cover.png`;
  await expect(
    importer.importArtworkAssetFromUrl({ libraryGameId: "game", sourceUrl }),
  ).rejects.toThrow(message);
  // A refused download must not leave a file behind.
  expect(await readArtwork()).toEqual([]);
});

// These fail before any request is made, so no server is needed.
test.each([
  ["cover.png", "Artwork URL is not valid."],
  ["ftp://covers.example/1.png", "Artwork URL must start with http:// or https://."],
])("refuses the address %s", async (sourceUrl, message) => {
  await expect(
    importer.importArtworkAssetFromUrl({ libraryGameId: "game", sourceUrl }),
  ).rejects.toThrow(message);
});

function answerWith(contentType: string): RequestListener {
  return (_request, response) => response.setHeader("Content-Type", contentType).end("<html>");
}

/** Gives more only as it is read, and never says how much there is. */
function answerWithEndlessPicture(...[, response]: Parameters<RequestListener>): void {
  response.setHeader("Content-Type", "image/png");
  // Four parts make exactly the limit, which is still allowed; the fifth goes beyond it.
  const part = Buffer.alloc(maxRemoteArtworkBytes / 4);
  // The next part is sent only once this one is written. When the importer breaks off, the write
  // reports an error and the loop ends.
  const send = () => response.write(part, (error) => error || send());
  send();
}
