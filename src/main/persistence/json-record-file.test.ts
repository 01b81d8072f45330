/*
 * Tests how a JSON record falls back to its backup, sets damaged files aside and takes its updates
 * one after another. The files are prepared in a real folder, and new record objects read them
 * again, so the results depend on the disk. Warnings are silenced where damage is expected, and
 * one test also checks that they were given.
 */
import { symlink } from "node:fs/promises";
import path from "node:path";
import {
  createTestFolder,
  readFiles,
  type TestFiles,
  writeFiles,
} from "@retrovane/node-kit/testing/test-files";
import { describe, expect, it, vi } from "vitest";
import { JsonRecordFile } from "./json-record-file.ts";

describe("a record", () => {
  // Accepts anything, null included, and gives 0 where no count is stored, so a result of 0 means
  // that neither file had one to offer.
  const toCount = (stored: unknown) => ({ count: (stored as { count?: number })?.count ?? 0 });
  const createRecord = (folder: string) =>
    new JsonRecordFile(() => path.join(folder, "record.json"), toCount, ["count"]);

  // In each case only the backup has a usable count of 2: the record is cut short, absent, without
  // the field, or an array.
  it.each<[TestFiles, number]>([
    [{ "record.json": '{ "count": 1', "record.json.bak": '{ "count": 2 }' }, 2],
    [{ "record.json.bak": '{ "count": 2 }' }, 2],
    [{ "record.json": "{}", "record.json.bak": '{ "count": 2 }' }, 2],
    [{ "record.json": "[]", "record.json.bak": '{ "count": 2 }' }, 2],
  ])("of %j counts %j, and the next update keeps the good copy", async (files, count) => {
    vi.spyOn(console, "warn").mockReturnValue();
    const folder = await createTestFolder(files);
    expect(await createRecord(folder).read()).toEqual({ count });
    await createRecord(folder).update((current) => ({ count: current.count + 1 }));
    expect(await createRecord(folder).read()).toEqual({ count: count + 1 });
    // The update goes from 2 to 3, but the record it replaces was unusable and must not have
    // pushed the good copy out.
    expect((await readFiles(folder))["record.json.bak"]).toBe(files["record.json.bak"]);
  });

  it("leaves damaged files aside before it writes, of several the largest", async () => {
    const warn = vi.spyOn(console, "warn").mockReturnValue();
    // The two texts have 18 and 15 characters. The later damages have at most 6, so the copies
    // that were set aside first must outlast them.
    const damaged = { "record.json": '{ "count": 41, "na', "record.json.bak": '{ "count": 40, ' };
    const folder = await createTestFolder(damaged);
    for (const laterDamage of ['{ "cou', "", "null", "{}"]) {
      // With both files damaged, the first update starts from 0 and writes 1. The second writes 2
      // and moves the 1 to the backup.
      for (const count of [1, 2]) {
        await createRecord(folder).update((current) => ({ count: current.count + 1 }));
        expect(await createRecord(folder).read()).toEqual({ count });
      }
      expect(await readFiles(folder)).toEqual({
        "record.json": '{\n  "count": 2\n}',
        "record.json.bak": '{\n  "count": 1\n}',
        "record.json.damaged": damaged["record.json"],
        "record.json.bak.damaged": damaged["record.json.bak"],
      });
      expect(warn).toHaveBeenCalledWith(expect.stringContaining("record.json is damaged"));
      // Without this, the warning of an earlier round would satisfy the check of the next.
      warn.mockClear();
      await writeFiles(folder, { "record.json": laterDamage, "record.json.bak": laterDamage });
    }
  });

  it("is updated from what the update before wrote, also after one that failed", async () => {
    const record = createRecord(await createTestFolder());
    const updates = [1, 2, 3].map((step) =>
      record.update(async ({ count }) => {
        // The failure in the middle must neither stop the queue nor change the value: the third
        // update adds 3 to the 1 of the first and gets 4.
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
    // The link points to itself, so the name exists while every attempt to open it fails with
    // ELOOP.
    await symlink(filePath, filePath);
    const record = createRecord(folder);
    await expect(record.update(() => ({ count: 8 }))).rejects.toThrow("ELOOP");
    // Unlike read, this rejects instead of answering from the backup, so nobody mistakes an older
    // value for the current one.
    await expect(record.readInTurn()).rejects.toThrow("ELOOP");
    expect(await readFiles(folder)).toEqual({ "record.json.bak": '{ "count": 7 }' });
    expect(await record.read()).toEqual({ count: 7 });
  });
});
