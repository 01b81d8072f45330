/*
 * Checks when the note of a game's core reaches the disk, against real files in a folder that is
 * fresh for each test. Failures come from a directory that blocks the note's path or from a
 * `readdir` that is made to reject once. The table walks through which saved states hand the game
 * over to a core that stands in.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { writeFiles } from "@retrovane/node-kit/testing/test-files";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BegunCoreNote } from "./begun-core.ts";

// With `spy` the real functions still run, so a test can fail a single `readdir` and leave later
// calls alone.
vi.mock("node:fs/promises", { spy: true });

const mgba = { filePath: "", name: "mgba", standsInFor: undefined };
const stateFilePath = "slot-1.ss";
let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), "retrovane-core-note-"));
});
afterEach(() => rm(folder, { force: true, recursive: true }));

test("a note that can't be written is tried again with each state", async () => {
  const filePath = path.join(folder, "core.txt");
  const note = await BegunCoreNote.read(folder);
  // A directory that isn't empty can't be replaced by the note, so writing fails in `begin` and in
  // `keep`, which both swallow it.
  await mkdir(path.join(filePath, "in the way"), { recursive: true });
  await note.begin(mgba);
  await note.keep("slot-1", stateFilePath);
  expect(await readdir(folder)).toEqual(["core.txt"]);
  await expect(BegunCoreNote.read(folder)).rejects.toThrow("EISDIR"); // it may name any core

  await rm(filePath, { recursive: true });
  // The note has been due since `begin`, as this core stands in for none; so even an autosave
  // writes it, without looking for other states.
  await note.keep("autosave", stateFilePath);
  expect(await readFile(filePath, "utf8")).toBe("mgba");
  expect((await BegunCoreNote.read(folder)).begunCore).toEqual({ name: "mgba" });
});

test("a folder that can't be listed for a moment loses nothing", async () => {
  const note = await BegunCoreNote.read(path.join(folder, "game"));
  await note.begin(mgba);
  await writeFile(path.join(folder, "game", "battery.srm"), "battery");
  const failure = Object.assign(new Error("EIO: i/o error, scandir"), { code: "EIO" });
  vi.mocked(readdir).mockRejectedValueOnce(failure);
  // The one rejection is used up here, so the listing below is real. An unknown content counts as
  // worth keeping.
  await note.forgetUnused();
  expect(await readdir(path.join(folder, "game"))).toEqual(["battery.srm", "core.txt"]);

  // Taken for a missing folder, this failure would make a begun game look new.
  vi.mocked(readdir).mockRejectedValueOnce(failure);
  await expect(BegunCoreNote.read(path.join(folder, "game"))).rejects.toThrow("EIO");
});

// A slot's state always moves the note to gambatte. An autosave does so only if no other `.ss`
// lies in its folder or the one above: the `.png` doesn't count, nor does an older file of the
// same name, but `game/slot-1.ss` does.
test.each([
  { files: ["game/core/slot-1.ss", "game/core/autosave.ss"], noted: "mgba", slotId: "autosave" },
  { files: ["game/core/slot-1.ss", "game/core/slot-2.ss"], noted: "gambatte", slotId: "slot-2" },
  {
    files: ["game/core/autosave.ss", "game/core/autosave.png"],
    noted: "gambatte",
    slotId: "autosave",
  },
  // As older versions kept them.
  { files: ["game/slot-1.ss", "game/core/autosave.ss"], noted: "mgba", slotId: "autosave" },
  { files: ["game/autosave.ss", "game/core/autosave.ss"], noted: "gambatte", slotId: "autosave" },
])(
  "names $noted once a core that stands in has saved the $slotId beside $files",
  async ({ files, noted, slotId }) => {
    const notePath = path.join(folder, "core.txt");
    await writeFiles(folder, {
      "core.txt": "mgba",
      ...Object.fromEntries(files.map((name) => [name, ""])),
    });
    const note = await BegunCoreNote.read(folder);
    await note.begin({ filePath: "", name: "gambatte", standsInFor: "mgba" });
    expect(await readFile(notePath, "utf8")).toBe("mgba");
    await note.keep(slotId, path.join(folder, "game/core", `${slotId}.ss`));
    expect(await readFile(notePath, "utf8")).toBe(noted);
  },
);
