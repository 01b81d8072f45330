/*
 * Checks what still works when the 7-Zip program can't be started, and how the program's path is
 * derived in a packed application.
 */
import path from "node:path";
import { expect, it, vi } from "vitest";
import { createTestFolder, createZip } from "../testing/test-files.ts";
import { DesktopArchiveReaderFactory } from "./archive-reader-factory.ts";
import { resolveSevenZipBinaryPath } from "./seven-zip-program.ts";

// Vitest moves this above the imports, so the program's module already sees the path that doesn't
// exist.
vi.mock("7zip-bin", () => ({ default: { path7za: "/missing/7za" } }));

it("opens ZIP archives without the 7-Zip program, and says what 7z archives lack", async () => {
  // An empty file is enough, since the program that would read it never starts.
  const folder = await createTestFolder({ "Game.7z": "" });
  const factory = new DesktopArchiveReaderFactory();
  const zip = await factory.openArchive(
    await createZip(path.join(folder, "Game.zip"), { "Game.nes": "rom" }),
  );
  expect(await zip?.readEntryText("game.nes")).toBe("rom");
  // The failed start must reach the caller as an error, unlike a broken archive, which gives
  // undefined.
  await expect(factory.openArchive(path.join(folder, "Game.7z"))).rejects.toThrow(/7za/);
});

it.each([
  [
    "/opt/retrovane/resources/app.asar/node_modules/7zip-bin/7za",
    "/opt/retrovane/resources/app.asar.unpacked/node_modules/7zip-bin/7za",
  ],
  [
    "C:\\Retrovane\\resources\\app.asar\\7za.exe",
    "C:\\Retrovane\\resources\\app.asar.unpacked\\7za.exe",
  ],
  ["/opt/node_modules/7zip-bin/7za", "/opt/node_modules/7zip-bin/7za"],
])("runs the program from outside the packed application: %s", (packaged, unpacked) => {
  expect(resolveSevenZipBinaryPath(packaged)).toBe(unpacked);
});
