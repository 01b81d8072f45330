/*
 * Tests the journal through the file it leaves: values are set and saved by one journal and then
 * read by another on the same path. As the two share nothing in memory, what the second one finds
 * must have been on the disk.
 */
import { appendFile, readFile, stat } from "node:fs/promises";
import path from "node:path";
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import { beforeEach, expect, it } from "vitest";
import { JournalFile } from "./journal-file.ts";

let filePath: string;
beforeEach(async () => {
  filePath = path.join(await createTestFolder(), "values.jsonl");
});

const open = (header = "1") =>
  new JournalFile(
    () => filePath,
    (stored) => (typeof stored === "number" ? stored : undefined),
    () => header,
  );
const read = async (journal = open()) => Object.fromEntries(await journal.load());

it("appends what changes, and keeps it in order", async () => {
  const journal = open();
  for (let index = 0; index < 100; index += 1) await journal.set(`key ${index}`, index);
  await journal.save();
  const { size } = await stat(filePath);
  await journal.set("key 7", 70);
  await journal.delete("key 8");
  await journal.save();
  // The two changes append ["key 7",70] and ["key 8"] with a line break before each, 23 bytes
  // together. A key alone on its line means that it was deleted.
  expect((await stat(filePath)).size - size).toBeLessThan(40);
  expect(await read()).toEqual(Object.fromEntries(await journal.load()));
  expect(await read()).toMatchObject({ "key 7": 70, "key 9": 9 });
  expect(await read()).not.toHaveProperty("key 8");
});

it("loses one value by a crash while it writes, and none that follow", async () => {
  const first = open();
  await first.set("a", 1);
  await first.save();
  // This imitates a line cut short. The next append begins with a line break, so the value of "c"
  // gets a line of its own and only the broken one is skipped.
  await appendFile(filePath, '\n["b",');
  const second = open();
  await second.set("c", 3);
  await second.save();
  expect(await read()).toEqual({ a: 1, c: 3 });
});

it("doesn't grow for ever", async () => {
  const journal = open();
  for (let round = 0; round < 1_500; round += 1) {
    await journal.set("key", round);
    await journal.save();
  }
  // With one key, lines are appended until 1,003 of them follow the header; the next save, the
  // 1,004th, writes the file anew with a single value. The other 496 saves append again, which
  // leaves 498 lines.
  expect((await readFile(filePath, "utf8")).split("\n").length).toBeLessThan(1_100);
  expect(await read()).toEqual({ key: 1_499 });
});

it("begins anew with another header", async () => {
  const journal = open();
  await journal.set("a", 1);
  await journal.save();
  const next = open("2");
  // The file still holds "a", but its first line is another header, so it counts as empty and the
  // next save replaces it whole.
  expect(await read(next)).toEqual({});
  await next.set("b", 2);
  await next.save();
  expect(await read(open("2"))).toEqual({ b: 2 });
});
