import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BegunCoreNote } from "./begun-core.ts";

vi.mock("node:fs/promises", { spy: true });

let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), "retrovane-core-note-"));
});
afterEach(() => rm(folder, { force: true, recursive: true }));

test("a note that can't be written is tried again with each state", async () => {
  const filePath = path.join(folder, "core.txt");
  const note = await BegunCoreNote.read(folder);
  await mkdir(path.join(filePath, "in the way"), { recursive: true });
  await note.write("mgba");
  await note.keep();
  expect(await readdir(folder)).toEqual(["core.txt"]);
  await expect(BegunCoreNote.read(folder)).rejects.toThrow("EISDIR"); // it may name any core

  await rm(filePath, { recursive: true });
  await note.keep();
  expect(await readFile(filePath, "utf8")).toBe("mgba");
  expect((await BegunCoreNote.read(folder)).begunCore).toEqual({ name: "mgba" });
});

test("a folder that can't be listed for a moment loses nothing", async () => {
  const note = await BegunCoreNote.read(path.join(folder, "game"));
  await note.write("mgba");
  await writeFile(path.join(folder, "game", "battery.srm"), "battery");
  const failure = Object.assign(new Error("EIO: i/o error, scandir"), { code: "EIO" });
  vi.mocked(readdir).mockRejectedValueOnce(failure);
  await note.forgetUnused();
  expect(await readdir(path.join(folder, "game"))).toEqual(["battery.srm", "core.txt"]);

  vi.mocked(readdir).mockRejectedValueOnce(failure);
  await expect(BegunCoreNote.read(path.join(folder, "game"))).rejects.toThrow("EIO");
});
