/*
 * Tests that files whose names aren't valid UTF-8 are scanned, read as archives, imported and
 * deleted. Paths are joined and written as buffers, because a string can't carry such bytes, while
 * `list` scans and returns the names that the library shows. Each test gets a new folder, with the
 * library's user data inside it.
 */
import { mkdir, open, readdir, readFile, utimes, writeFile } from "node:fs/promises";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { SevenZipArchiveReader } from "@retrovane/node-kit/archive/seven-zip-archive-reader";
import { fromDiskPath } from "@retrovane/node-kit/disk-names";
import {
  createSevenZip,
  createTestFolder,
  createZip,
} from "@retrovane/node-kit/testing/test-files";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { startTestLibrary, type TestLibrary, useUserDataFolder } from "./testing/test-library.ts";

// With `spy: true` the functions still do their real work, except where a test overrides a call.
vi.mock("node:fs/promises", { spy: true });

let folder: string;
let library: TestLibrary;

beforeEach(async () => {
  folder = await createTestFolder();
  useUserDataFolder(path.join(folder, "user-data"));
  library = startTestLibrary();
});

// Other systems allow no such names.
describe.runIf(process.platform === "linux")("files whose names are no UTF-8", () => {
  // 0x83 can't begin a UTF-8 character, so plain decoding loses it; the tests expect the name to
  // be shown as "ゲーム".
  const japaneseName = Buffer.from([0x83, 0x51, 0x81, 0x5b, 0x83, 0x80]);
  const join = (...parts: (Buffer | string)[]) =>
    Buffer.concat(parts.map((part) => Buffer.from(part)));
  const list = async () => (await library.scan()).libraryGames.map(({ fileName }) => fileName);

  async function write(filePath: Buffer, content: string | Buffer): Promise<void> {
    await mkdir(filePath.subarray(0, filePath.lastIndexOf("/")), { recursive: true });
    await writeFile(filePath, content);
    await utimes(filePath, 0, 0);
  }

  it("are games like all others, in a watch folder", async () => {
    const watched = join(folder, "/user-data/watch-folder/", japaneseName, "/");
    await write(join(watched, Buffer.from("Pokémon.gb", "latin1")), "cartridge");
    // The sheet names its track by the same raw bytes, and the track isn't expected as a game of
    // its own.
    await write(join(watched, japaneseName, ".cue"), join('FILE "', japaneseName, '.bin" BINARY'));
    await write(join(watched, japaneseName, ".bin"), "PLAYSTATION");
    const zip = await createZip(path.join(folder, "a.zip"), { "Zipped.gb": "zipped" });
    await write(join(watched, japaneseName, ".zip"), await readFile(zip));
    const sevenZip = await createSevenZip(path.join(folder, "a.7z"), { "Packed.gb": "packed" });
    await write(join(watched, japaneseName, ".7z"), await readFile(sevenZip));
    const expected = [
      "Pokémon.gb",
      "ゲーム.7z :: Packed.gb",
      "ゲーム.cue",
      "ゲーム.zip :: Zipped.gb",
    ];
    expect((await list()).sort()).toEqual(expected);
    // `list` reads this variable when called, so the second scan runs in the new library, over the
    // same folders.
    library = startTestLibrary();
    expect((await list()).sort()).toEqual(expected);
  });

  it("are read as archives also when the disk is slower than the program that reads them", async () => {
    const sevenZip = await createSevenZip(path.join(folder, "a.7z"), { "Packed.gb": "packed" });
    const archivePath = join(folder, "/", japaneseName, ".7z");
    await write(archivePath, await readFile(sevenZip));
    // Opened before the mock is set, or this call would use it up. The next `open` gets this
    // handle, whose `close` takes 500 ms longer.
    const file = await open(archivePath);
    const close = file.close.bind(file);
    file.close = () => delay(500).then(close);
    vi.mocked(open).mockResolvedValueOnce(file);
    const entries = await new SevenZipArchiveReader(fromDiskPath(archivePath)).listEntries();
    expect(entries.map(({ entryPath }) => entryPath)).toEqual(["Packed.gb"]);
  });

  it("can be imported and deleted, though the file dialog loses their bytes", async () => {
    await library.changeLibrarySettings({ deleteSourceFilesAfterImport: true });
    await write(join(folder, "/", japaneseName, "/", japaneseName, ".gb"), "game");
    // Decoding puts U+FFFD in place of invalid bytes, so this path differs from the one on disk.
    const shownPath = join(folder, "/", japaneseName, "/", japaneseName, ".gb").toString();
    await library.snapshotService.addImportedSourcePaths([shownPath]);
    expect(await list()).toEqual(["ゲーム.gb"]);
    expect(await readdir(join(folder, "/", japaneseName))).toEqual([]);
  });
});
