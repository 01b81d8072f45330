import { mkdir, mkdtemp, readdir, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { BegunCoreNote } from "./begun-core.ts";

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
