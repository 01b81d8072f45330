/*
 * Calls keepSaveCopy on a temporary folder with made-up times and checks which copies remain and
 * in what order. The helper save() plays the game that writes its battery and clock and then has
 * them copied, while readCopies() gives the batteries from oldest to newest. The tests cover
 * thinning out, clocks that jump, equal saves, and leftovers of unfinished copies.
 */
import { chmod, mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { writeFiles } from "@retrovane/node-kit/testing/test-files";
import { afterEach, beforeEach, expect, test } from "vitest";
import { keepSaveCopy } from "./save-copies.ts";

const minute = 60_000;
const start = Date.parse("2026-12-21T10:00:00Z");
let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), "retrovane-saves-"));
});
afterEach(() => rm(folder, { force: true, recursive: true }));

/**
 * The clock file differs with each call but doesn't count towards the digest, so two calls with
 * the same content are equal saves.
 */
async function save(content: string, minutesSinceStart: number): Promise<void> {
  await writeFile(path.join(folder, "battery.srm"), content);
  await writeFile(path.join(folder, "clock.rtc"), String(minutesSinceStart));
  await keepSaveCopy(folder, new Date(start + minutesSinceStart * minute));
}

/**
 * The number is the third part of a copy's name, after time and digest. A name without one counts
 * as 0 and comes first. An unfinished folder without a battery would make this fail, so it also
 * shows that such leftovers are gone.
 */
async function readCopies(): Promise<string[]> {
  const copiesFolderPath = path.join(folder, "earlier-saves");
  const getNumber = (name: string) => Number(name.split(" ")[2] ?? 0);
  const names = (await readdir(copiesFolderPath)).sort((a, b) => getNumber(a) - getNumber(b));
  return Promise.all(
    names.map((name) => readFile(path.join(copiesFolderPath, name, "battery.srm"), "utf8")),
  );
}

test("a save after hours of play outlasts a hundred states tried out after it", async () => {
  await save("last week", -7 * 24 * 60);
  await save("after hours of play", 0);
  // The save before these follows a gap of a week, over 10,000 minutes, and is at most 100 minutes
  // old, so its gap divided by its age stays above 100. A state that may be thinned out has five
  // newer ones after it, and a gap of at most 100 minutes over an age of at least 5 gives 20 or
  // less.
  for (let state = 1; state <= 100; state++) await save(`state ${state}`, state);
  const copies = await readCopies();
  expect(copies).toHaveLength(20);
  expect(copies).toEqual(expect.arrayContaining(["last week", "after hours of play", "state 100"]));
});

test.each([
  { clock: "is right", hoursAhead: 0 },
  { clock: "was ahead before", hoursAhead: 48 },
  { clock: "was years ahead before", hoursAhead: 50_000 },
  { clock: "was behind before", hoursAhead: -500_000 },
])(
  "an evening's save outlasts an older state loaded after it when the clock $clock",
  async ({ hoursAhead }) => {
    // Only the days get the wrong clock, so time jumps when the evening comes. With 48 hours
    // ahead, day 25 is dated a day after the evening. Distances count without their sign, and
    // numbers give the order.
    for (let day = 1; day <= 25; day++) await save(`day ${day}`, (day * 24 + hoursAhead) * 60);
    const evening = 26 * 24 * 60;
    await save("evening", evening);
    for (let start = 1; start <= 10; start++) await save(`older, start ${start}`, evening + start);
    const copies = await readCopies();
    expect(copies).toHaveLength(20);
    expect(copies[0]).toBe("day 1");
    expect(copies).toContain("evening");
    // The five newest are never thinned out, so they follow each other without a gap.
    expect(copies.slice(-5)).toEqual([6, 7, 8, 9, 10].map((start) => `older, start ${start}`));
  },
);

test("a save that comes back counts as new, also after copies without a number", async () => {
  const copiesFolderPath = path.join(folder, "earlier-saves");
  await save("first", 0);
  const [name = ""] = await readdir(copiesFolderPath);
  // Without its number and dated 2030, this copy would sort last by time. It counts as 0 instead,
  // so the second save gets number 1 and comes after it.
  const formerName = name.replace(/ \d+$/, "").replace("2026", "2030");
  await rename(path.join(copiesFolderPath, name), path.join(copiesFolderPath, formerName));
  await save("second", 1);
  expect(await readCopies()).toEqual(["first", "second"]);
  // The digest is known already, so the existing copy is renamed with the next number and no other
  // is made.
  await save("first", 2);
  expect(await readCopies()).toEqual(["second", "first"]);
});

test("keeps equal saves once, all files of a moment together, and nothing half copied", async () => {
  await mkdir(path.join(folder, "cards"));
  await writeFile(path.join(folder, "cards/1.mcr"), "card");
  await save("first", 0);
  await mkdir(path.join(folder, "earlier-saves/2026-12-21T10-00-30-000Z digest.tmp"));
  // An equal save returns before the cleaning up, so the unfinished folder goes only with the next
  // save, which makes a real copy.
  await save("first", 1);
  await save("second", 2);
  expect(await readCopies()).toEqual(["first", "second"]);
  // Either copy will do, since the card was there for both.
  const [copy = ""] = await readdir(path.join(folder, "earlier-saves"));
  expect(await readFile(path.join(folder, "earlier-saves", copy, "cards/1.mcr"), "utf8")).toBe(
    "card",
  );
});

test("an old copy that can't be removed is in nobody's way", async () => {
  const stuckPath = path.join(folder, "earlier-saves/2026-12-21T10-00-30-000Z digest.tmp");
  await writeFiles(stuckPath, { "battery.srm": "stuck" });
  for (const each of [folder, path.dirname(stuckPath)]) await chmod(each, 0o777);
  // Without the right to write in this folder, its battery can't be deleted, so removing the
  // leftover fails after the new copy is in place.
  await chmod(stuckPath, 0o555);
  const isRoot = process.getuid?.() === 0; // who may remove everything
  if (isRoot) process.seteuid?.(65534);
  await save("evening", 0).finally(() => isRoot && process.seteuid?.(0));
  // Opened again so that the folder can be removed after the test.
  await chmod(stuckPath, 0o777);
  expect(await readCopies()).toContain("evening");
});
