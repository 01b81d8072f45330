/*
 * Runs the screenshot service on real files in a fresh user data folder for each test, and spies
 * on Electron's dialog and shell where a test needs their answers. Every test starts with one
 * image of one game, whose content and time are fixed, so that names, URLs and sizes can be
 * compared exactly.
 */
import { readdir, readFile, utimes } from "node:fs/promises";
import path from "node:path";
import { createTestFolder, writeFiles } from "@retrovane/node-kit/testing/test-files";
import type { ScreenshotExportRequest } from "@retrovane/shared/emulation";
import { app, dialog, shell } from "electron";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { DesktopScreenshotLibraryService } from "./screenshot-library.ts";

/**
 * Shared by all tests although the folder changes before each one, so the service has to look up
 * its paths at every call.
 */
const library = new DesktopScreenshotLibraryService(new DesktopManagedLibraryPathResolver());
/**
 * The half second shows what is kept: listings carry the milliseconds, export names stop at whole
 * seconds.
 */
const capturedAt = new Date("2026-12-21T18:08:21.500Z");
let folder: string;

beforeEach(async () => {
  const userData = await createTestFolder();
  app.setPath("userData", userData);
  folder = path.join(userData, "managed-library", "screenshots");
  await writeFiles(folder, { "game/boss-room__2.png": "shot" });
  // The listing takes the capture time from the file's modification time.
  await utimes(path.join(folder, "game", "boss-room__2.png"), capturedAt, capturedAt);
});

it("lists the images of all games, newest first, and nothing else", async () => {
  // Each name fails for its own reason: two dots in a row, capital letters, another file type, and
  // no game folder around it.
  const others = ["game/a..b.png", "game/LOUD.PNG", "game/notes.txt", "stray.png"];
  await writeFiles(folder, Object.fromEntries(others.map((name) => [name, ""])));
  await writeFiles(folder, { "another/new.png": "" });
  const listed = await library.listScreenshots();
  expect(listed.map(({ gameId, id }) => [gameId, id])).toEqual([
    ["another", "new"],
    ["game", "boss-room__2"],
  ]);
  // The number after v= is the modification time in milliseconds, so a changed image gets another
  // URL. The size is that of "shot", 4 bytes.
  expect(listed[1]).toEqual({
    capturedAt: capturedAt.toISOString(),
    fileName: "boss-room__2.png",
    gameId: "game",
    id: "boss-room__2",
    imageUrl: `retrovane-screenshot://managed/game/boss-room__2.png?v=${capturedAt.getTime()}`,
    sizeBytes: 4,
  });
  expect(await library.listScreenshots({ gameId: "new" })).toEqual([]);
  // Listing a single game creates its folder, even though it has no images yet.
  expect(await readdir(folder)).toContain("new");
});

it("deletes one screenshot, and refuses what leads elsewhere", async () => {
  await writeFiles(folder, { "game/other.png": "" });
  const request = { gameId: "game", screenshotId: "boss-room__2" };
  const left = await library.deleteScreenshot(request);
  expect(left.map(({ id }) => id)).toEqual(["other"]);
  // A dot would resolve to the screenshots folder itself, so it must be refused as an identifier
  // before any path is used.
  await expect(library.deleteScreenshot({ ...request, gameId: "." })).rejects.toThrow(
    "Invalid screenshot identifier.",
  );
  // The same request as the deletion above, so its file is gone by now.
  await expect(library.revealScreenshotInFolder(request)).rejects.toThrow(
    "Screenshot file was not found.",
  );
});

it("reports no deletion that failed", async () => {
  // Makes stuck.png a folder with something in it, which can't be removed like a file.
  await writeFiles(folder, { "game/stuck.png/file": "" });
  const request = { gameId: "game", screenshotId: "stuck" };
  await expect(library.deleteScreenshot(request)).rejects.toThrow();
});

it("says why the folder doesn't open", async () => {
  // Electron's openPath resolves with an error text instead of rejecting, so the service has to
  // turn that text into an error.
  vi.spyOn(shell, "openPath").mockResolvedValueOnce("No file manager");
  await expect(library.openScreenshotsFolder()).rejects.toThrow("No file manager");
});

describe("an export", () => {
  const signature = [137, 80, 78, 71, 13, 10, 26, 10];
  // One byte longer than the signature: the refusals below cut it to 8 bytes for a wrong size, or
  // use 9 zeros for a wrong beginning.
  const png = Uint8Array.from([...signature, 0]);

  /** Exports to the given place; tells the proposed name, and the path and content of the file. */
  async function exportTo(filePath: string, request: Partial<ScreenshotExportRequest> = {}) {
    const saveDialog = vi
      .spyOn(dialog, "showSaveDialog")
      .mockResolvedValue({ canceled: false, filePath: path.join(folder, filePath) });
    const screenshot = { gameId: "game", screenshotId: "boss-room__2" };
    const result = await library.exportScreenshot({ ...screenshot, ...request });
    const options = saveDialog.mock.lastCall?.[0] as unknown as { defaultPath: string };
    // Latin-1 turns each byte into one character, so binary content survives the comparison, which
    // UTF-8 decoding would not allow.
    return [
      options.defaultPath,
      path.relative(folder, result.filePath ?? ""),
      await readFile(result.filePath ?? "", "latin1"),
    ];
  }

  // Each row holds the chosen path, the request, and then the proposed name, the written path and
  // the content. A blank or absent title falls back to the id, with boss-room__2 read as "boss
  // room 2", and 90 letters are cut to 60. The ending is added unless it is there in either letter
  // case, so copy.jpg becomes copy.jpg.png. The third row writes the original onto itself and must
  // leave it whole.
  it.each<[string, Partial<ScreenshotExportRequest>, string[]]>([
    [
      "copy",
      { gameTitle: " " },
      ["boss room 2 Screenshot 2026-12-21T18-08-21Z.png", "copy.png", "shot"],
    ],
    ["copy.PNG", {}, ["boss room 2 Screenshot 2026-12-21T18-08-21Z.png", "copy.PNG", "shot"]],
    [
      "game/boss-room__2",
      {},
      ["boss room 2 Screenshot 2026-12-21T18-08-21Z.png", "game/boss-room__2.png", "shot"],
    ],
    [
      "copy",
      { gameTitle: "x".repeat(90) },
      [`${"x".repeat(60)} Screenshot 2026-12-21T18-08-21Z.png`, "copy.png", "shot"],
    ],
    [
      "copy.jpg",
      { exportVariant: "creatorThumbnail", gameTitle: "Super: Game", renderedPngBytes: png },
      [
        "Super_ Game Creator Thumbnail 2026-12-21T18-08-21Z.png",
        "copy.jpg.png",
        "\x89PNG\r\n\x1a\n\0",
      ],
    ],
  ])("to %j of %j", async (filePath, request, expected) => {
    expect(await exportTo(filePath, request)).toEqual(expected);
  });

  // The first row is wrong in two ways, and its message shows that the variant is checked before
  // the file is looked for. The last row has valid data and fails only because a rendered image
  // would replace the original.
  it.each<[Partial<ScreenshotExportRequest>, string]>([
    [
      { exportVariant: null as never, screenshotId: "missing" },
      "Invalid screenshot export variant.",
    ],
    [{ screenshotId: "missing" }, "Screenshot file was not found."],
    [{ exportVariant: "creatorImage" }, "Rendered screenshot export was missing PNG data."],
    [
      { exportVariant: "creatorImage", renderedPngBytes: png.subarray(0, 8) },
      "Rendered screenshot PNG was not a valid size.",
    ],
    [
      { exportVariant: "creatorImage", renderedPngBytes: new Uint8Array(9) },
      "Rendered screenshot export was not a PNG image.",
    ],
    [
      { exportVariant: "creatorImage", renderedPngBytes: png },
      "Choose a different location for the rendered export.",
    ],
  ])("of %j is refused: %s", async (request, message) => {
    await expect(exportTo("game/boss-room__2.png", request)).rejects.toThrow(message);
    // The original is also the chosen destination, so a refusal that came after writing would show
    // here.
    expect(await readFile(path.join(folder, "game", "boss-room__2.png"), "utf8")).toBe("shot");
  });
});
