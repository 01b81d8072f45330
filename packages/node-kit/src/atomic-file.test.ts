/*
 * Checks atomic writes on real files in test folders: what content and backup remain after
 * success, after failure and after a rename that is refused at first. Each test compares the whole
 * folder through `readTexts`, so a leftover temporary file would fail it too.
 */
import { rename } from "node:fs";
import { mkdir } from "node:fs/promises";
import path from "node:path";
import { describe, expect, it, vi } from "vitest";
import { writeFileAtomically, writeJsonFileAtomically } from "./atomic-file.ts";
import { createTestFolder, readFiles } from "./testing/test-files.ts";

// The functions keep their real behavior but can be overridden, which the test of a held file does
// with `rename`.
vi.mock("node:fs", { spy: true });

describe("a write", () => {
  it("leaves the new content, the previous one as backup, and nothing else", async () => {
    const folder = await createTestFolder();
    const filePath = path.join(folder, "new folder", "record.json");
    await writeJsonFileAtomically(filePath, { title: "Größe", list: [] });
    const first = '{\n  "title": "Größe",\n  "list": []\n}';
    expect(await readTexts(folder)).toEqual({ "new folder/record.json": first });

    await writeJsonFileAtomically(filePath, 2);
    // Without a backup of its own, this write leaves the one from the write before: `.bak` holds
    // the first content, not 2.
    await writeFileAtomically(filePath, Buffer.from("3"), { backup: false });
    expect(await readTexts(folder)).toEqual({
      "new folder/record.json": "3",
      "new folder/record.json.bak": first,
    });
  });

  it("takes a name as long as the disk allows", async () => {
    const folder = await createTestFolder();
    // Each character takes three bytes in UTF-8, 255 in all. The temporary name has to shorten it
    // to have room for its own additions.
    const name = "竜".repeat(85);
    await writeFileAtomically(path.join(folder, name), "text");
    expect(await readTexts(folder)).toEqual({ [name]: "text" });
  });

  it("changes nothing when it fails", async () => {
    const folder = await createTestFolder({ "record.json": "1", "record.json.bak": "0" });
    const cyclic: { self?: unknown } = {};
    // `JSON.stringify` throws on a cycle, before the backup is touched.
    cyclic.self = cyclic;
    await expect(writeJsonFileAtomically(path.join(folder, "record.json"), cyclic)).rejects.toThrow(
      TypeError,
    );
    await mkdir(path.join(folder, "folder"));
    // Here the content is written, but a file can't be renamed over a folder, so the temporary
    // file has to be cleaned up.
    await expect(writeFileAtomically(path.join(folder, "folder"), "text")).rejects.toThrow();
    expect(await readTexts(folder)).toEqual({ "record.json": "1", "record.json.bak": "0" });
  });

  it("waits for a program that holds the file", async () => {
    const folder = await createTestFolder({ "record.json": "1" });
    const held = Object.assign(new Error("EPERM: operation not permitted"), { code: "EPERM" });
    // Only the first call fails; the retry reaches the real `rename`.
    vi.mocked(rename).mockImplementationOnce((_filePath, _newPath, tell) => tell(held));
    await writeFileAtomically(path.join(folder, "record.json"), "2", { backup: false });
    expect(await readTexts(folder)).toEqual({ "record.json": "2" });
  });

  it("never replaces a good backup by a broken record", async () => {
    // The stored record breaks off and doesn't parse, so it must not be copied over the backup.
    const folder = await createTestFolder({ "record.json": '{ "a": ', "record.json.bak": "1" });
    await writeJsonFileAtomically(path.join(folder, "record.json"), 2);
    expect(await readTexts(folder)).toEqual({ "record.json": "2", "record.json.bak": "1" });
  });
});

async function readTexts(folder: string): Promise<Record<string, string>> {
  const files = Object.entries(await readFiles(folder));
  // Each character of `content` is taken as one byte and the bytes are then read as UTF-8;
  // otherwise "Größe" would not compare equal.
  return Object.fromEntries(
    files.map(([name, content]) => [name, Buffer.from(content, "latin1").toString()]),
  );
}
