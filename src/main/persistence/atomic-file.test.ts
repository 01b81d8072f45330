/*
 * Tests the atomic writes and the JSON record on real folders. Most tests compare the content of
 * the whole folder through readTexts, so a forgotten temporary file fails them as well as a wrong
 * text. The record tests often create a new record for each step, which makes the value come from
 * the disk and not from an earlier object.
 */
import { mkdir, symlink } from "node:fs/promises";
import path from "node:path";
import { describe, expect, it } from "vitest";
import { createTestFolder, readFiles, type TestFiles } from "../library/testing/test-files.ts";
import { writeFileAtomically, writeJsonFileAtomically } from "./atomic-file.ts";
import { JsonRecordFile } from "./json-record-file.ts";

describe("a write", () => {
  it("leaves the new content, the previous one as backup, and nothing else", async () => {
    const folder = await createTestFolder();
    // The folder in between doesn't exist yet, so the write has to create it.
    const filePath = path.join(folder, "new folder", "record.json");
    await writeJsonFileAtomically(filePath, { title: "Größe", list: [] });
    const first = '{\n  "title": "Größe",\n  "list": []\n}';
    expect(await readTexts(folder)).toEqual({ "new folder/record.json": first });

    await writeJsonFileAtomically(filePath, 2);
    // The write of 2 moved the first text to the backup. This one keeps no backup, so the first
    // text stays there and 2 is gone.
    await writeFileAtomically(filePath, Buffer.from("3"), { backup: false });
    expect(await readTexts(folder)).toEqual({
      "new folder/record.json": "3",
      "new folder/record.json.bak": first,
    });
  });

  it("takes a name as long as the disk allows", async () => {
    const folder = await createTestFolder();
    // The character takes three bytes in UTF-8, so 85 of them make 255 bytes, the longest file
    // name that many file systems take.
    const name = "竜".repeat(85);
    await writeFileAtomically(path.join(folder, name), "text");
    expect(await readTexts(folder)).toEqual({ [name]: "text" });
  });

  it("changes nothing when it fails", async () => {
    const folder = await createTestFolder({ "record.json": "1", "record.json.bak": "0" });
    const cyclic: { self?: unknown } = {};
    // JSON.stringify throws on a cycle before anything on the disk is touched.
    cyclic.self = cyclic;
    await expect(writeJsonFileAtomically(path.join(folder, "record.json"), cyclic)).rejects.toThrow(
      TypeError,
    );
    await mkdir(path.join(folder, "folder"));
    // Here the temporary file is already written when the rename onto a folder fails, so the check
    // below also shows that it was removed.
    await expect(writeFileAtomically(path.join(folder, "folder"), "text")).rejects.toThrow();
    expect(await readTexts(folder)).toEqual({ "record.json": "1", "record.json.bak": "0" });
  });

  it("never replaces a good backup by a broken record", async () => {
    // The record is cut short and can't be parsed, so it isn't copied and the backup keeps its 1.
    const folder = await createTestFolder({ "record.json": '{ "a": ', "record.json.bak": "1" });
    await writeJsonFileAtomically(path.join(folder, "record.json"), 2);
    expect(await readTexts(folder)).toEqual({ "record.json": "2", "record.json.bak": "1" });
  });
});

describe("a record", () => {
  const toCount = (stored: unknown) => ({ count: (stored as { count?: number })?.count ?? 0 });
  const createRecord = (folder: string) =>
    new JsonRecordFile(() => path.join(folder, "record.json"), toCount, ["count"]);

  // The record is in turn cut short, absent, without its count, and an array; each time the backup
  // counts. In the last case neither file has a count, which leaves the 0 of toCount.
  it.each<[TestFiles, number]>([
    [{ "record.json": '{ "count": 1', "record.json.bak": '{ "count": 2 }' }, 2],
    [{ "record.json.bak": '{ "count": 2 }' }, 2],
    [{ "record.json": "{}", "record.json.bak": '{ "count": 2 }' }, 2],
    [{ "record.json": "[]", "record.json.bak": '{ "count": 2 }' }, 2],
    [{ "record.json": "{}", "record.json.bak": "null" }, 0],
  ])("of %j counts %j, and the next update keeps the good copy", async (files, count) => {
    const folder = await createTestFolder(files);
    expect(await createRecord(folder).read()).toEqual({ count });
    await createRecord(folder).update((current) => ({ count: current.count + 1 }));
    expect(await createRecord(folder).read()).toEqual({ count: count + 1 });
    // The unusable record must not have been copied over the backup, so its text is still the one
    // the test began with.
    expect((await readTexts(folder))["record.json.bak"]).toBe(files["record.json.bak"]);
  });

  it("is updated from what the update before wrote, also after one that failed", async () => {
    const record = createRecord(await createTestFolder());
    // All three updates are requested at once. The first writes 1, the second fails, and the third
    // must see that 1 to arrive at 4; starting from 0 it would end at 3.
    const updates = [1, 2, 3].map((step) =>
      record.update(async ({ count }) => {
        if (step === 2) throw new Error("no change");
        return { count: count + step };
      }),
    );
    const results = await Promise.allSettled(updates);
    expect(results.map(({ status }) => status)).toEqual(["fulfilled", "rejected", "fulfilled"]);
    expect(await record.read()).toEqual({ count: 4 });
  });

  it("that is there but can't be read now isn't written over, and is no default", async () => {
    const folder = await createTestFolder({ "record.json.bak": '{ "count": 7 }' });
    const filePath = path.join(folder, "record.json");
    // A link to itself exists, but opening it fails with ELOOP. That differs from an absent file,
    // for which the backup may step in before an update.
    await symlink(filePath, filePath);
    const record = createRecord(folder);
    await expect(record.update(() => ({ count: 8 }))).rejects.toThrow("ELOOP");
    await expect(record.readInTurn()).rejects.toThrow("ELOOP");
    expect(await readTexts(folder)).toEqual({ "record.json.bak": '{ "count": 7 }' });
    // A plain read may still use the backup, since it writes nothing.
    expect(await record.read()).toEqual({ count: 7 });
  });
});

async function readTexts(folder: string): Promise<Record<string, string>> {
  const files = Object.entries(await readFiles(folder));
  // The contents come with one character per byte, so they are turned back into bytes and decoded
  // as UTF-8. Otherwise "Größe", which has 7 bytes, would come out as 7 characters.
  return Object.fromEntries(
    files.map(([name, content]) => [name, Buffer.from(content, "latin1").toString()]),
  );
}
