/*
 * Exercises the backup codec on real files: round trips, broken sources, a full disk, flipped bits
 * and archives whose manifest and entries disagree. Before each test a new folder gets the same
 * sample files. writeTestArchive() stamps them with a date and packs them, and extract() unpacks
 * the archive and checks the dates, so a test has to write an archive before it extracts one. The
 * last group builds its archives with yazl instead, since the codec's own writer derives the
 * manifest from what it wrote and so can't produce such contradictions.
 */
import { createHash, randomBytes } from "node:crypto";
import { createWriteStream } from "node:fs";
import { readFile, rm, stat, utimes, writeFile } from "node:fs/promises";
import path from "node:path";
import { pipeline } from "node:stream/promises";
import { captureSevenZipOutput } from "@retrovane/node-kit/archive/seven-zip-program";
import {
  createTestFolder,
  readFiles,
  type TestFiles,
} from "@retrovane/node-kit/testing/test-files";
import { beforeEach, expect, it } from "vitest";
import yazl from "yazl";
import { DesktopBackupArchiveCodec } from "./backup-archive-codec.ts";
import {
  type BackupFileRecord,
  type BackupManifest,
  desktopBackupFormatId,
} from "./backup-manifest.ts";
import { ZipWriter } from "./zip-writer.ts";

const codec = new DesktopBackupArchiveCodec();
const emptyManifest: Omit<BackupManifest, "files"> = {
  appVersion: "1.2.3",
  createdAt: "2026-12-01T02:03:04.005Z",
  format: desktopBackupFormatId,
  formatVersion: 3,
  games: [],
  romScope: { kind: "allSystems" },
  security: null,
  selectedCategories: { roms: true, saveStates: true, screenshots: true, settings: false },
  settings: null,
  systems: [],
};
/**
 * One file that deflates to very little, one of random bytes that can't shrink, and an empty one.
 * The names cover a subfolder, spaces and characters outside ASCII.
 */
const files: TestFiles = {
  "Ninja é 忍者.gb": Buffer.alloc(1_200_000, "Most cartridges hold much of the same. "),
  "disc/Track 01.bin": randomBytes(200_000),
  "empty.sav": "",
};
const time = new Date("2019-03-04T05:06:07Z");

let folder: string;
let archivePath: string;
beforeEach(async () => {
  folder = await createTestFolder(files);
  archivePath = path.join(folder, "backup.rvbackup");
});

async function writeTestArchive(modifiedAt = time): Promise<BackupManifest> {
  const filePaths = Object.keys(files).map((name) => path.join(folder, name));
  // The archive takes its dates from the files, so they must be stamped before writing.
  for (const filePath of filePaths) await utimes(filePath, modifiedAt, modifiedAt);
  return codec.writeArchive({
    archiveFilePath: archivePath,
    fileSources: Object.keys(files).map((name) => ({
      filePath: path.join(folder, name),
      record: { gameId: "game", path: `roms/game/${name}`, role: "rom" },
    })),
    manifest: emptyManifest,
  });
}

async function extract(): Promise<Record<string, string>> {
  const destination = path.join(folder, "extracted");
  // Otherwise files of an earlier extraction in the same test could pass for those of this one.
  await rm(destination, { force: true, recursive: true });
  await codec.extractValidatedArchive(archivePath, destination);
  const extracted = await readFiles(path.join(destination, "roms", "game"));
  for (const name of Object.keys(extracted)) {
    const { mtimeMs } = await stat(path.join(destination, "roms", "game", name));
    // ZIP's older date field counts in steps of two seconds, hence the tolerance.
    expect(Math.abs(mtimeMs - time.getTime())).toBeLessThanOrEqual(2_000);
  }
  return extracted;
}

it("writes archives that any program reads, and gives back every file with its date", async () => {
  const manifest = await writeTestArchive();
  expect(await codec.readManifest(archivePath)).toEqual(manifest);
  await codec.readAndValidateArchive(archivePath);
  const limit = { bytes: 100_000, stopThere: false };
  expect((await captureSevenZipOutput(["t", archivePath], limit)).succeeded).toBe(true);
  // The random file alone needs 200,000 bytes. That leaves 20,000 for the 1.2 million bytes of
  // text, the headers and the manifest, so this fails if the text is stored without deflating.
  expect((await stat(archivePath)).size).toBeLessThan(220_000);
  // Latin-1 gives each byte value a character of its own, so random bytes compare without loss. On
  // Windows, normalize() also turns the slash in "disc/Track 01.bin" round.
  const originals = Object.entries(files).map(([name, content]) => [
    path.normalize(name),
    content.toString("latin1"),
  ]);
  // Comparing texts of megabytes member by member would take minutes.
  const isEqual = JSON.stringify(await extract()) === JSON.stringify(Object.fromEntries(originals));
  expect(isEqual).toBe(true);
});

// 2040 is beyond signed 32-bit seconds, which end in 2038. 2120 is beyond unsigned ones, which end
// in 2106, and beyond the ZIP date field, whose seven bits for the year end at 2107. This
// validates without extract(), which would compare the dates with the fixed time.
it.each([2040, 2120])("takes files that were saved while the clock said %i", async (year) => {
  await writeTestArchive(new Date(Date.UTC(year, 5)));
  await codec.readAndValidateArchive(archivePath);
});

// Linux answers each write to /dev/full with ENOSPC, so the error has to come through from the
// archive's side while all sources are readable.
it.runIf(process.platform === "linux")("fails on a full disk", async () => {
  archivePath = "/dev/full";
  await expect(writeTestArchive()).rejects.toThrow("ENOSPC");
});

it("goes on after an entry that failed half-way", async () => {
  const zip = await ZipWriter.create(archivePath, () => {});
  const add = (name: string, chunks: AsyncIterable<Buffer> | Iterable<Buffer>) =>
    zip.addChunks(name, { modifiedAt: time, size: 4 }, chunks);
  await add("first", [Buffer.from("1111")]);
  // Random bytes don't shrink, so if any of this half-written entry stayed in the archive, the
  // size check at the end would show it.
  const breakingFile = async function* () {
    yield randomBytes(500_000);
    throw new Error("EIO");
  };
  await expect(add("broken", breakingFile())).rejects.toThrow("EIO");
  // Keeps "first" and drops what "broken" left, so that "last" follows directly on "first".
  await zip.keepFirst(1);
  await add("last", [Buffer.from("2222")]);
  await zip.finish();
  await zip.close();
  const limit = { bytes: 100_000, stopThere: false };
  const listing = await captureSevenZipOutput(["t", "-bb1", archivePath], limit);
  expect(listing.succeeded).toBe(true);
  expect((await stat(archivePath)).size).toBeLessThan(1_000);
});

it("refuses an archive with a wrong byte, or gives back what was saved", async () => {
  await writeTestArchive();
  const sound = await readFile(archivePath);
  const original = JSON.stringify(await extract());
  let refusedCount = 0;
  // Half of them where the archive describes itself.
  const positions = Array.from({ length: 100 }, (_, index) =>
    index % 2 ? Math.floor((sound.length * index) / 100) : sound.length - 1 - index * 9,
  );
  // Odd indexes spread over the whole archive; even ones step back from its last byte by 18, as
  // far as 882 bytes before it. The XOR flips exactly one bit, so the byte is certain to differ.
  for (const position of positions) {
    const damaged = Buffer.from(sound);
    damaged[position] = (damaged[position] ?? 0) ^ (1 << (position % 8));
    await writeFile(archivePath, damaged);
    // Some bits don't matter for reading, so an archive may still be accepted, but then the
    // content must be exactly the original.
    const extracted = await extract().catch(() => undefined);
    if (extracted) expect(JSON.stringify(extracted) === original, `byte ${position}`).toBe(true);
    else refusedCount += 1;
  }
  // Guards against a test that passes because hardly any damage is noticed.
  expect(refusedCount).toBeGreaterThan(70);
});

/**
 * Fits the default entry, whose content is "a". Each case below changes one thing about this pair,
 * so that one particular check has to refuse it.
 */
const rom: BackupFileRecord = {
  gameId: "game",
  path: "roms/game/a.gb",
  role: "rom",
  sha256: createHash("sha256").update("a").digest("hex"),
  sizeBytes: 1,
};
const sound = { ...emptyManifest, files: [rom] };

// Each title is the expected message. "a/../../x" normalizes to "../x" and is refused as a path,
// while "..x" is a legal name there and is stopped only when the destination is resolved. Content
// "b" has the right size, so it gets as far as the checksum; "aa" already fails on its size.
it.each<[string, { manifest?: object; entries?: [string, string][] }]>([
  ["The backup archive is missing its Retrovane manifest.", {}],
  [
    "The selected file is not a supported Retrovane backup.",
    { manifest: { ...sound, formatVersion: 2 } },
  ],
  [
    "The backup manifest contains an invalid file record.",
    { manifest: { ...sound, files: [{ ...rom, sizeBytes: "1" }] } },
  ],
  [
    "Unsafe backup archive path: a/../../x",
    { manifest: { ...sound, files: [{ ...rom, path: "a/../../x" }] } },
  ],
  [
    "Backup file tried to escape the import directory: ..x",
    { manifest: { ...sound, files: [{ ...rom, path: "..x" }] }, entries: [["..x", "a"]] },
  ],
  ["Backup file is missing: roms/game/a.gb", { manifest: sound, entries: [] }],
  [
    "Backup file size does not match manifest: roms/game/a.gb",
    { manifest: sound, entries: [[rom.path, "aa"]] },
  ],
  [
    "Backup file checksum does not match manifest: roms/game/a.gb",
    { manifest: sound, entries: [[rom.path, "b"]] },
  ],
  [
    "Backup archive contains a duplicate file: other",
    {
      manifest: sound,
      entries: [
        [rom.path, "a"],
        ["other", ""],
        ["other", ""],
      ],
    },
  ],
])("%s", async (message, { entries = [[rom.path, "a"]], manifest }) => {
  const zip = new yazl.ZipFile();
  for (const [name, content] of entries) zip.addBuffer(Buffer.from(content), name);
  if (manifest) zip.addBuffer(Buffer.from(JSON.stringify(manifest)), "retrovane-backup.json");
  zip.end();
  await pipeline(zip.outputStream, createWriteStream(archivePath));
  await expect(extract()).rejects.toThrow(message);
});
