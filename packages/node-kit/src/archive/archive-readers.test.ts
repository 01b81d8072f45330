import { spawn } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { existsSync } from "node:fs";
import { readdir, readFile, rm, statfs, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { longestWaitMs } from "../../../../tests/longest-wait.ts";
import {
  createRawZip,
  createSevenZip,
  createTestFolder,
  createZip,
  readFiles,
} from "../testing/test-files.ts";
import type { ArchiveReader } from "./archive-reader.ts";
import { DesktopArchiveReaderFactory } from "./archive-reader-factory.ts";
import { SevenZipArchiveReader } from "./seven-zip-archive-reader.ts";
import {
  createSevenZipArguments,
  resolveSevenZipBinaryPath,
  startSevenZip,
  waitForSuccess,
} from "./seven-zip-program.ts";
import { ZipArchiveReader } from "./zip-archive-reader.ts";

vi.mock("node:fs/promises", async (importOriginal) => {
  const promises = await importOriginal<typeof import("node:fs/promises")>();
  return { ...promises, statfs: vi.fn(promises.statfs) };
});

const factory = new DesktopArchiveReaderFactory();
const megabyte = 1024 * 1024;

const files = {
  "dir/Game.bin": "game",
  "-y.bin": "hyphen",
  "@list.bin": "at sign",
  "s*r.bin": "star",
  "star.bin": "no star",
  "Spiel für 日本.bin": "unicode",
  "a = b.bin": "equals",
  "two\n\nlines.bin": "line breaks",
  "empty.bin": "",
  [`${"長".repeat(80)}.bin`]: "as long as names can be",
  "large.bin": randomBytes(3 * megabyte),
};

const readers: [string, string, (archivePath: string) => Promise<ArchiveReader>][] = [
  ["7z through the program", "-a*.7z", async (file) => new SevenZipArchiveReader(file)],
  ["ZIP through the program", "@a.zip", async (file) => new SevenZipArchiveReader(file, "zip")],
  ["ZIP without the program", "a.zip", (file) => ZipArchiveReader.open(file)],
];

describe.each(readers)("%s", (name, fileName, open) => {
  const create = async (folder: string) => {
    const archivePath = path.join(folder, fileName);
    return fileName.endsWith("7z")
      ? createSevenZip(archivePath, files)
      : createZip(archivePath, files);
  };

  it("finds entries in any writing, and no folders", async () => {
    const reader = await open(await create(await createTestFolder()));
    for (const written of ["DIR\\Game.BIN", "./dir//game.bin", "dir/game.bin"]) {
      expect(await reader.resolveExistingEntryPath(written)).toBe("dir/Game.bin");
    }
    expect(await reader.getEntry("dir/game.bin")).toMatchObject({ size: 4, isDirectory: false });
    expect(await reader.getEntry("dir")).toBeUndefined();
    expect(await reader.extractEntryToFile("dir", "/nowhere")).toBe(false);
  });

  it.each(["read one by one", "prepared in one run"])(
    "gives every entry's own bytes, %s",
    async (way) => {
      const folder = await createTestFolder();
      const reader = await open(await create(folder));
      if (way !== "read one by one")
        await reader.prepareEntriesForRandomAccess?.(Object.keys(files));
      for (const [entryPath, content] of Object.entries(files)) {
        const destination = path.join(folder, "out", entryPath);
        expect(await reader.extractEntryToFile(entryPath, destination), entryPath).toBe(true);
        expect((await readFile(destination)).equals(Buffer.from(content)), entryPath).toBe(true);
        if (entryPath !== "large.bin") expect(await reader.readEntryText(entryPath)).toBe(content);
      }
      const prefix = await reader.readEntryPrefix("large.bin", megabyte);
      expect(prefix?.equals(files["large.bin"].subarray(0, megabyte))).toBe(true);
      const whole = await reader.readEntryBuffer("large.bin");
      expect(whole?.length).toBe(name === "ZIP without the program" ? 3 * megabyte : undefined);
      await reader.dispose?.();
    },
  );

  it("leaves a destination alone when the entry is damaged", async () => {
    const folder = await createTestFolder({ "kept.bin": "old" });
    const archivePath = await create(folder);
    const bytes = await readFile(archivePath);
    // The large entry fills nearly the whole archive.
    bytes.fill(0x55, megabyte, megabyte + 1000);
    await writeFile(archivePath, bytes);
    const reader = await open(archivePath);
    await reader.prepareEntriesForRandomAccess?.(Object.keys(files));
    if (reader.kind === "zip") expect(await reader.readEntryText("s*r.bin")).toBe("star");
    expect(await reader.extractEntryToFile("large.bin", path.join(folder, "kept.bin"))).toBe(false);
    expect(Object.keys(await readFiles(folder))).toHaveLength(2);
    expect(await readFile(path.join(folder, "kept.bin"), "utf8")).toBe("old");
    await reader.dispose?.();
  });
});

describe("an archive that means harm", () => {
  const hostileNames = ["../up.bin", "/absolute.bin", "a/../../up.bin", "C:\\drive.bin"];

  it.each([
    ["with the program", (archivePath: string) => factory.openArchive(archivePath)],
    ["without the program", (archivePath: string) => ZipArchiveReader.open(archivePath)],
  ])("shows neither paths that lead out of it nor links, %s", async (_, open) => {
    const folder = await createTestFolder();
    const archivePath = path.join(folder, "hostile.zip");
    await writeFile(
      archivePath,
      createRawZip([
        ...hostileNames.map((name) => ({ name })),
        { name: "link.bin", mode: 0o120777 },
        { name: "linked", mode: 0o120777 },
        { name: "linked/file.bin" },
        { name: "./good.bin" },
      ]),
    );
    const reader = (await open(archivePath)) as ArchiveReader;
    expect((await reader.listEntries()).map((entry) => entry.entryPath)).toEqual(["good.bin"]);
    expect(await reader.hidesEntries()).toBe(true);
    expect(await reader.readEntryText("good.bin")).toBe("content of ./good.bin");
  });

  it("reads no prepared file through a link", async () => {
    const folder = await createTestFolder({ "secret.txt": "secret" });
    const archivePath = path.join(folder, "a.7z");
    const reader = new SevenZipArchiveReader(
      await createSevenZip(archivePath, { "a/b.bin": "ours" }),
    );
    await useOwnTemporaryFolder();
    await reader.prepareEntriesForRandomAccess(["a/b.bin"]);
    const [cache = ""] = await listCaches();
    const [unpacked = ""] = await readdir(path.join(tmpdir(), cache));
    const cachedFilePath = path.join(tmpdir(), cache, unpacked, "a/b.bin");
    await rm(cachedFilePath);
    await symlink(path.join(folder, "secret.txt"), cachedFilePath);

    expect(await reader.readEntryText("a/b.bin")).toBe("ours");
    await reader.dispose();
    expect(await listCaches()).toEqual([]);
  });
});

it("prepares only what leaves the library's copies room on the disk", async () => {
  const folder = await createTestFolder();
  const reader = new SevenZipArchiveReader(await createSevenZip(path.join(folder, "a.7z"), files));
  const disk = { bavail: 64 + 5, blocks: 1000, bsize: megabyte };
  vi.mocked(statfs).mockResolvedValueOnce(disk as Awaited<ReturnType<typeof statfs>>);
  await useOwnTemporaryFolder();
  await reader.prepareEntriesForRandomAccess(Object.keys(files));
  const prepared = (await readdir(tmpdir(), { recursive: true })).map((file) =>
    path.basename(file),
  );
  expect(prepared).toContain("Game.bin");
  expect(prepared).not.toContain("large.bin");
  expect(await reader.readEntryPrefix("large.bin", 9)).toEqual(files["large.bin"].subarray(0, 9));
});

describe("opening", () => {
  it.each([
    ["GAME.7Z", "sevenZip"],
    ["Game.tar.zip", "zip"],
    [".zip", undefined],
    ["zip", undefined],
    ["Game.constructor", undefined],
  ])("takes %s for %s", (fileName, kind) => {
    expect(factory.getArchiveKindForPath(`/games/${fileName}`)).toBe(kind);
  });

  it.each<[string, Buffer]>([
    ["Pokémon", Buffer.from([0x50, 0x6f, 0x6b, 0x82, 0x6d, 0x6f, 0x6e])],
    ["Pokémon", Buffer.from("Pokémon", "latin1")],
    ["Pokémon", Buffer.from("Pokémon")],
    ["ロボ", Buffer.from([0x83, 0x8d, 0x83, 0x7b])],
    ["Игрушка", Buffer.from([0x88, 0xa3, 0xe0, 0xe3, 0xe8, 0xaa, 0xa0])],
    ["Игрушка", Buffer.from([0xc8, 0xe3, 0xf0, 0xf3, 0xf8, 0xea, 0xe0])],
  ])("reads the name %s in a ZIP that doesn't tell its encoding: %j", async (name, bytes) => {
    const folder = await createTestFolder();
    const placeholder = Buffer.from("#".repeat(bytes.length));
    const zip = createRawZip([{ name: `${placeholder}.gb`, content: "game" }]);
    for (let at = zip.indexOf(placeholder); at >= 0; at = zip.indexOf(placeholder)) {
      bytes.copy(zip, at);
    }
    await writeFile(path.join(folder, "a.zip"), zip);
    const reader = await factory.openArchive(path.join(folder, "a.zip"));
    expect(await reader?.resolveExistingEntryPath(`${name}.gb`)).toBe(`${name}.gb`);
    expect(await reader?.readEntryText(`${name}.gb`)).toBe("game");
  });

  it("opens an empty ZIP, but no empty 7z and nothing broken", async () => {
    const folder = await createTestFolder({ "broken.zip": "no archive", "broken.7z": "none" });
    const emptyZip = await factory.openArchive(await createZip(path.join(folder, "empty.zip"), {}));
    expect(await emptyZip?.listEntries()).toEqual([]);
    for (const name of ["broken.zip", "broken.7z", "missing.zip"]) {
      expect(await factory.openArchive(path.join(folder, name)), name).toBeUndefined();
    }
  });
});

it.runIf(existsSync("/usr/bin/script"))("is not asked for a password on the terminal", async () => {
  const folder = await createTestFolder({ "Game.bin": "game" });
  const archivePath = path.join(folder, "locked.7z");
  const { child } = await startSevenZip(["a", "-psecret", archivePath, path.join(folder, "*")]);
  await waitForSuccess(child);
  const args = createSevenZipArguments("x", ["-so"], archivePath, ["Game.bin"]);
  const command = [resolveSevenZipBinaryPath(), ...args].map((text) => `'${text}'`).join(" ");
  const terminal = spawn("script", ["-qec", command, "/dev/null"], { timeout: longestWaitMs });
  expect((await once(terminal, "exit"))[0]).toBe(2);
});

/** Other tests unpack archives at the same time. */
async function useOwnTemporaryFolder(): Promise<void> {
  const folder = await createTestFolder();
  vi.stubEnv("TMPDIR", folder);
  vi.stubEnv("TEMP", folder);
  onTestFinished(() => void vi.unstubAllEnvs());
}

async function listCaches(): Promise<string[]> {
  return (await readdir(tmpdir())).filter((name) => name.startsWith("retrovane-7z-cache-"));
}
