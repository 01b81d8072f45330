/*
 * Builds folders, files and archives on disk or in memory for tests, and reads folders back for
 * comparison. Content is mostly given as a record from relative path to text or bytes.
 * createSevenZip first writes such a record to a test folder, while createZip and createRawZip
 * work from memory. createTestFolder, and with it createSevenZip, registers its cleanup with the
 * running test, so both have to be called inside one.
 */
import { createWriteStream } from "node:fs";
import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { pipeline } from "node:stream/promises";
import { crc32 } from "node:zlib";
import { onTestFinished } from "vitest";
import yazl from "yazl";
import { startSevenZip, waitForSuccess } from "../archive/seven-zip-program.ts";

export type TestFiles = Record<string, string | Buffer>;

/** Removed when the test ends. */
export async function createTestFolder(files: TestFiles = {}): Promise<string> {
  const folder = await mkdtemp(path.join(tmpdir(), "retrovane-library-test-"));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }));
  await writeFiles(folder, files);
  return folder;
}

export async function writeFiles(folder: string, files: TestFiles): Promise<void> {
  for (const [name, content] of Object.entries(files)) {
    await mkdir(path.dirname(path.join(folder, name)), { recursive: true });
    await writeFile(path.join(folder, name), content);
  }
}

/** Files that have been there for long: a scan waits for those that may still be written. */
export async function writeOldFiles(folder: string, files: TestFiles): Promise<void> {
  await writeFiles(folder, files);
  const filePaths = Object.keys(files).map((name) => path.join(folder, name));
  // Access and modification times both become 0, the start of 1970; folders keep their fresh
  // times.
  await Promise.all(filePaths.map((filePath) => utimes(filePath, 0, 0)));
}

/** Every file below the folder with its content, by its path seen from there. */
export async function readFiles(folder: string): Promise<Record<string, string>> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const filePaths = entries
    .filter((entry) => entry.isFile())
    .map((entry) => path.join(entry.parentPath, entry.name))
    .sort();
  // Latin-1 turns each byte into one character, so binary content compares exactly too. A UTF-8
  // "é" therefore comes back as two characters.
  const contents = filePaths.map(async (filePath) => [
    path.relative(folder, filePath),
    await readFile(filePath, "latin1"),
  ]);
  return Object.fromEntries(await Promise.all(contents));
}

export async function createZip(archivePath: string, files: TestFiles): Promise<string> {
  const zip = new yazl.ZipFile();
  for (const [name, content] of Object.entries(files)) zip.addBuffer(Buffer.from(content), name);
  zip.end();
  await pipeline(zip.outputStream, createWriteStream(archivePath));
  return archivePath;
}

export async function createSevenZip(archivePath: string, files: TestFiles): Promise<string> {
  const folder = await createTestFolder(files);
  const { child, output } = await startSevenZip(["a", "-bd", archivePath, path.join(folder, "*")]);
  // Nobody reads the output, so it is drained: a full pipe could stall the program before it ends.
  output.resume();
  if (!(await waitForSuccess(child))) throw new Error(`Can't create ${archivePath}.`);
  return archivePath;
}

export interface RawZipEntry {
  name: string;
  content?: string;
  /** File type and permissions as Unix has them. */
  mode?: number;
}

/** A ZIP archive with names that no honest program would write. */
export function createRawZip(entries: readonly RawZipEntry[]): Buffer {
  const files: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const { name, content = `content of ${name}`, mode = 0o100644 } of entries) {
    const nameBytes = Buffer.from(name);
    // The 26 bytes that a local header and a directory entry have in common. Those left at 0 mean,
    // among others, no compression and no extra field.
    const common = Buffer.alloc(26);
    common.writeUInt16LE(20, 0);
    common.writeUInt32LE(crc32(content), 10);
    common.writeUInt32LE(content.length, 14);
    common.writeUInt32LE(content.length, 18);
    common.writeUInt16LE(nameBytes.length, 22);
    const file = Buffer.concat([
      Buffer.from("PK\x03\x04"),
      common,
      nameBytes,
      Buffer.from(content),
    ]);
    const place = Buffer.alloc(14);
    // The mode goes into the upper 16 bits. Shifting 0o100644 gives a negative number, which
    // writeUInt32LE refuses; `>>> 0` makes it 0x81A40000.
    place.writeUInt32LE((mode << 16) >>> 0, 6);
    place.writeUInt32LE(offset, 10);
    // Made by Unix, so that the mode counts.
    directory.push(Buffer.from("PK\x01\x02\x14\x03"), common, place, nameBytes);
    files.push(file);
    // The next local header starts here: after a first entry "a" with its default content, at 4 +
    // 26 + 1 + 12 = 43.
    offset += file.length;
  }
  const end = Buffer.alloc(18);
  end.writeUInt16LE(entries.length, 4);
  end.writeUInt16LE(entries.length, 6);
  end.writeUInt32LE(Buffer.concat(directory).length, 8);
  // By now the offset is past the last file, which is where the directory begins.
  end.writeUInt32LE(offset, 12);
  return Buffer.concat([...files, ...directory, Buffer.from("PK\x05\x06"), end]);
}
