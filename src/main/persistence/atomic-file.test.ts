import { mkdir, symlink } from "node:fs/promises";
import path from "node:path";
import { describe, expect, it } from "vitest";
import { createTestFolder, readFiles, type TestFiles } from "../library/testing/test-files.ts";
import {
  readJsonFileWithBackup,
  writeFileAtomically,
  writeJsonFileAtomically,
} from "./atomic-file.ts";
import { JsonRecordFile } from "./json-record-file.ts";

describe("a write", () => {
  it("leaves the new content, the previous one as backup, and nothing else", async () => {
    const folder = await createTestFolder();
    const filePath = path.join(folder, "new folder", "record.json");
    await writeJsonFileAtomically(filePath, { title: "Größe", list: [] });
    const first = '{\n  "title": "Größe",\n  "list": []\n}';
    expect(await readTexts(folder)).toEqual({ "new folder/record.json": first });

    await writeJsonFileAtomically(filePath, 2);
    await writeFileAtomically(filePath, Buffer.from("3"), { backup: false });
    expect(await readTexts(folder)).toEqual({
      "new folder/record.json": "3",
      "new folder/record.json.bak": first,
    });
  });

  it("takes a name as long as the disk allows", async () => {
    const folder = await createTestFolder();
    const name = "竜".repeat(85);
    await writeFileAtomically(path.join(folder, name), "text");
    expect(await readTexts(folder)).toEqual({ [name]: "text" });
  });

  it("changes nothing when it fails", async () => {
    const folder = await createTestFolder({ "record.json": "1", "record.json.bak": "0" });
    const cyclic: { self?: unknown } = {};
    cyclic.self = cyclic;
    await expect(writeJsonFileAtomically(path.join(folder, "record.json"), cyclic)).rejects.toThrow(
      TypeError,
    );
    await mkdir(path.join(folder, "folder"));
    await expect(writeFileAtomically(path.join(folder, "folder"), "text")).rejects.toThrow();
    expect(await readTexts(folder)).toEqual({ "record.json": "1", "record.json.bak": "0" });
  });

  it("never replaces a good backup by a broken record", async () => {
    const folder = await createTestFolder({ "record.json": '{ "a": ', "record.json.bak": "1" });
    await writeJsonFileAtomically(path.join(folder, "record.json"), 2);
    expect(await readTexts(folder)).toEqual({ "record.json": "2", "record.json.bak": "1" });
  });
});

it.each<[TestFiles, unknown]>([
  [{ "record.json": '{ "a": 1', "record.json.bak": "2" }, 2],
  [{ "record.json.bak": "2" }, 2],
  [{ "record.json": "null", "record.json.bak": "2" }, null],
])("of %j reads %j", async (files, value) => {
  const filePath = path.join(await createTestFolder(files), "record.json");
  expect(await readJsonFileWithBackup(filePath)).toBe(value);
});

describe("an update", () => {
  const toNumber = (stored: unknown) => (typeof stored === "number" ? stored : 0);

  it("starts from what the one before it wrote, also after one that failed", async () => {
    const folder = await createTestFolder();
    const record = new JsonRecordFile(() => path.join(folder, "record.json"), toNumber);
    const updates = [1, 2, 3].map((step) =>
      record.update(async (current) => {
        if (step === 2) throw new Error("no change");
        return current + step;
      }),
    );
    const results = await Promise.allSettled(updates);
    expect(results.map(({ status }) => status)).toEqual(["fulfilled", "rejected", "fulfilled"]);
    expect(await record.read()).toBe(4);
  });

  it("fails and writes nothing when the record is there but can't be read now", async () => {
    const folder = await createTestFolder({ "record.json.bak": "7" });
    const filePath = path.join(folder, "record.json");
    await symlink(filePath, filePath);
    const record = new JsonRecordFile(() => filePath, toNumber);
    await expect(record.update((current) => current + 1)).rejects.toThrow("ELOOP");
    expect(await readTexts(folder)).toEqual({ "record.json.bak": "7" });
    expect(await record.read()).toBe(7);
  });
});

async function readTexts(folder: string): Promise<Record<string, string>> {
  const files = Object.entries(await readFiles(folder));
  return Object.fromEntries(
    files.map(([name, content]) => [name, Buffer.from(content, "latin1").toString()]),
  );
}
