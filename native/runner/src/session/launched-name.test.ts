/*
 * Runs bringSavesAlong against a fresh folder on the real disk, where a playlist named by a game
 * id lists two discs. The tests write saves with chosen modification times, start the game by
 * playlist or by disc, and then read the saves folder back. Which save wins depends on those times
 * and on the note of the last launched name, which stays in the folder between starts. So the
 * order of the saves and starts within a test matters.
 */
import { chmod, mkdir, utimes } from "node:fs/promises";
import path from "node:path";
import { createTestFolder, readFiles, writeFiles } from "@retrovane/node-kit/testing/test-files";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { createLaunch } from "../../test-support/runner-process.ts";
import { bringSavesAlong } from "./launched-name.ts";

const id = "a".repeat(40);
let folder: string;

beforeEach(async () => {
  folder = await createTestFolder();
  // Only the name without folder and extension counts, so a save beginning with "Saga (Disc 2)."
  // belongs to this game. The disc files themselves needn't exist.
  await writeFiles(folder, {
    [`${id}.m3u`]: "/roms/a-game/Saga (Disc 2).cue\n/roms/1/Saga 1.cue\n",
  });
});

const start = (fileName: string) =>
  bringSavesAlong(
    createLaunch(folder, {
      coreId: "mednafen-saturn",
      filePath: path.join(folder, fileName),
      platformId: "saturn",
    }),
  );

/**
 * Month 11 is December, so minute 30 means 1 December, 10:30 UTC. The time is set after writing,
 * since writing would date the file to now.
 */
async function save(fileName: string, content: string, minute: number, year = 2026): Promise<void> {
  await writeFiles(folder, { [`saves/${fileName}`]: content });
  const time = new Date(Date.UTC(year, 11, 1, 10, minute));
  await utimes(path.join(folder, "saves", fileName), time, time);
}

test("a game finds its saves when it gets more discs, and when they are taken apart", async () => {
  await mkdir(path.join(folder, "saves"));
  await save("Saga (Disc 2).bkr", "alone", 30);
  await save("cards/Saga (Disc 2).0.mcr", "card", 0);
  await save("battery.srm", "battery", 0);
  await start(`${id}.m3u`);
  expect(await readFiles(path.join(folder, "saves"))).toMatchObject({
    [`${id}.bkr`]: "alone",
    [`cards/${id}.0.mcr`]: "card",
  });

  // The first start gave the playlist's save the date of its source, 10:30. This one is from
  // 10:01, so comparing dates with that copy would make it look older.
  const minuteAfterClockWasSetBack = 1;
  await save(`${id}.bkr`, "with others", minuteAfterClockWasSetBack);
  await start(`${id}.m3u`);
  // The disc's own save was dated back to 1980 when it was taken over, so the one from 10:01
  // counts as newer and replaces it. Since a file is already in that place, a copy of all saves is
  // kept first.
  await start("Saga (Disc 2).cue");
  const files = await readFiles(path.join(folder, "saves"));
  expect(files).toMatchObject({ [`${id}.bkr`]: "with others", "Saga (Disc 2).bkr": "with others" });
  const earlier = Object.entries(files).filter(([name]) =>
    /^earlier-saves.*Disc 2.*bkr$/.test(name),
  );
  expect(earlier.map(([, content]) => content)).toEqual(["alone"]);
});

test("a game goes on from its last save though the clock was set back by years", async () => {
  await save("Saga (Disc 2).bkr", "chapter 1", 0);
  await start(`${id}.m3u`);
  // 1975 lies even before the 1980 date that the disc's save got. Only the noted name, which
  // equals the launched one, keeps the next start from bringing chapter 1 back.
  await save(`${id}.bkr`, "chapter 2", 0, 1975);
  await start(`${id}.m3u`);
  expect(await readFiles(path.join(folder, "saves"))).toMatchObject({ [`${id}.bkr`]: "chapter 2" });
  await save(`${id}.bkr`, "chapter 3", 0, 1991);
  await start("Saga (Disc 2).cue");
  expect(await readFiles(path.join(folder, "saves"))).toMatchObject({
    "Saga (Disc 2).bkr": "chapter 3",
  });
});

test("a game goes on from its last save in a library that knows it by another id", async () => {
  const formerId = "b".repeat(40);
  await save(`${formerId}.bkr`, "chapter 9", 0);
  // Both files would become the playlist's save. They are written from oldest to newest, so the
  // one from 2026 goes last and stays.
  await save("Saga (Disc 2).bkr", "chapter 1", 0, 1980);
  await start(`${id}.m3u`);
  expect(await readFiles(path.join(folder, "saves"))).toMatchObject({
    [`${id}.bkr`]: "chapter 9",
  });
});

/** Root may do everything. */
async function becomeUser(): Promise<void> {
  if (process.getuid?.() !== 0) return;
  await chmod(folder, 0o777);
  // The folder was opened to everyone first, as this user doesn't own it. Root's rights come back
  // when the test finishes, so the next one starts with them.
  process.seteuid?.(65534);
  onTestFinished(() => process.seteuid?.(0));
}

test("a game finds a save of another user, from a computer without a clock", async () => {
  await save("Saga (Disc 2).bkr", "alone", 0);
  const savesPath = path.join(folder, "saves");
  // Time 0 must still count as later than a missing file, which is why that has negative infinity
  // as its time.
  await utimes(path.join(savesPath, "Saga (Disc 2).bkr"), 0, 0);
  await chmod(savesPath, 0o777);
  await becomeUser();
  await start(`${id}.m3u`);
  expect(await readFiles(savesPath)).toMatchObject({ [`${id}.bkr`]: "alone" });
});

test.runIf(process.platform !== "win32")(
  "a folder that nobody may enter keeps no save back",
  async () => {
    // The user changes before anything is saved, so that the saves folder and the closed one
    // belong to that user, who can open the latter again below.
    await becomeUser();
    await save("Saga (Disc 2).bkr", "alone", 0);
    const closedPath = path.join(folder, "saves", "closed");
    await mkdir(closedPath, { mode: 0 });
    await start(`${id}.m3u`);
    await chmod(closedPath, 0o700);
    expect(await readFiles(path.join(folder, "saves"))).toMatchObject({ [`${id}.bkr`]: "alone" });
  },
);
